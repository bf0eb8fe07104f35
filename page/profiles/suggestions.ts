/*
 * Merges what a check of the profile found missing into its document: environment variables by
 * name, and secret slots by server. Both functions return a document and leave the given one's
 * entries unmodified, so they can be chained.
 */
import type { VariableDeclaration, WorkspaceConfiguration } from '#api/workspace-configuration.ts';
import { resourcesOf, withResources } from './document.ts';

/** Adds the variables that the review found missing. A sensitive one stays sensitive. */
export function withSuggestedVariables(
  document: WorkspaceConfiguration,
  suggested: readonly VariableDeclaration[],
): WorkspaceConfiguration {
  // A map keeps the order of insertion: known variables stay in place and new ones go to the end.
  const variables = new Map(resourcesOf(document, 'environment').map((one) => [one.name, one]));
  for (const one of suggested) {
    const known = variables.get(one.name);
    const sensitive = one.sensitive || known?.sensitive === true;
    // Takes the example out, because a sensitive variable must not carry one. If the known
    // variable is sensitive and the suggested one isn't but has an example, the result is
    // sensitive and has none.
    const { example, ...merged } = { ...known, ...one, sensitive };
    variables.set(one.name, sensitive || !example ? merged : { ...merged, example });
  }
  return withResources(document, 'environment', [...variables.values()]);
}

export function withSuggestedSecretSlots(
  document: WorkspaceConfiguration,
  suggested: readonly { mcp_id: string; secret_slots: string[] }[],
): WorkspaceConfiguration {
  const servers = document.spec.mcpServers.map((server) => {
    const slots = suggested.filter(({ mcp_id }) => mcp_id === server.id);
    // Servers without a suggestion keep their identity and the order of their slots.
    if (slots.length === 0) return server;
    const all = [...server.secretSlots, ...slots.flatMap(({ secret_slots }) => secret_slots)];
    // The set drops duplicates: `b` and `a` joined with `b` and `c` become `a`, `b`, `c`.
    return { ...server, secretSlots: [...new Set(all)].sort() };
  });
  return withResources(document, 'mcp', servers);
}
