import { normalizeConnectorArgs } from '#api/connectors.ts';

/** A server's arguments from the text in which the cloud keeps them. */
export function parseMcpArgs(text: string): string[] {
  // Some databases write lists in braces.
  const inner = /^\{(.*)\}$/s.exec(text.trim())?.[1];
  if (inner === undefined) return normalizeConnectorArgs(text);
  const list = `[${inner}]`;
  return normalizeConnectorArgs(isJson(list) ? list : inner);
}

function isJson(text: string): boolean {
  try {
    JSON.parse(text);
    return true;
  } catch {
    return false;
  }
}

export function serializeMcpArgs(args: readonly string[]): string {
  const given = args.filter((arg) => arg.trim());
  return given.length > 0 ? JSON.stringify(given) : '';
}
