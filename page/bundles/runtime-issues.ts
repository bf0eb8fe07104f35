/*
 * Turns issue codes of unknown shape into translated sentences, with one general sentence for
 * codes it doesn't know.
 */
import type { Translate } from '#page/foundation/texts/translation.ts';

const RUNTIME_ISSUES = {
  connector_runtime_adapter_unavailable: 'connector-unavailable',
  mcp_destination_confirmation_required: 'mcp-review-required',
  multi_agent_runtime_adapter_unavailable: 'multi-agent-unavailable',
  registry_dependencies_unmaterialized: 'registry-pending',
  local_setup_incomplete: 'local-setup-incomplete',
  workspace_bundle_not_materialized: 'install-incomplete',
} as const;

function runtimeIssueText(code: string, t: Translate): string {
  if (code.startsWith('mcp_secret_stdio_runtime_adapter_unavailable:')) {
    return t('layout.workspace-bundle-runtime-secret-mcp-unavailable');
  }
  // Checks own properties only, so a code such as "constructor" isn't looked up on the prototype.
  const issue = Object.hasOwn(RUNTIME_ISSUES, code)
    ? RUNTIME_ISSUES[code as keyof typeof RUNTIME_ISSUES]
    : 'additional-requirement';
  return t(`layout.workspace-bundle-runtime-${issue}`);
}

/** Describes the issues for the user, without repetitions. */
export function runtimeIssueTexts(issues: unknown, t: Translate): string[] {
  // Anything but an array gives no texts. Repetitions are removed after translating, so two
  // different unknown codes yield one sentence.
  const codes = Array.isArray(issues) ? issues.filter((one) => typeof one === 'string') : [];
  return [...new Set(codes.map((code) => runtimeIssueText(code, t)))];
}
