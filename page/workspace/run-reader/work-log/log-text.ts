import {
  type AgentLogEntry,
  isSearch,
  normalizeToolToken,
  toolActionLabel,
  toolkitLabel,
} from '#page/run-engine/chat/index.ts';

/** Names and classifies agents' tool calls. */

export function formatToolTitle(toolkit: string, method: string): string {
  return `${toolkitLabel(toolkit)} · ${toolActionLabel(toolkit, method)}`;
}

export function getSearchProviderLabel(toolkit: string, method: string): string | undefined {
  if (normalizeToolToken(toolkit) !== 'searchtoolkit') return undefined;
  const token = normalizeToolToken(method);
  if (token.includes('querit')) return 'Querit';
  return token.includes('google') ? 'Google' : undefined;
}

/** Consecutive calls with the same key are merged into one line. Undefined for unnamed tools. */
export function getToolFoldKey(toolkit: string, method: string): string | undefined {
  const [tool, action] = [normalizeToolToken(toolkit), normalizeToolToken(method)];
  if (!tool || !action) return undefined;
  return `${tool}::${isSearch(toolkit, method) ? 'search' : action}`;
}

/** Whether a tool's input is a sentence written for people rather than data. */
export function isNarrationText(text: string): boolean {
  const trimmed = text.trim();
  if (trimmed.length < 12 || !/[a-z]/i.test(trimmed)) return false;
  if (/^(?:[{[<]|https?:\/\/|[a-z_]\w*\s*=)/i.test(trimmed)) return false;
  return trimmed.split(/\s+/).length >= 3;
}

/** Preparing an agent is logged as a tool call too. */
export function isPreparationEntry({ step, data }: AgentLogEntry): boolean {
  if (step !== 'activate_toolkit' && step !== 'deactivate_toolkit') return false;
  const method = String(data.method_name ?? '')
    .trim()
    .toLowerCase();
  return method === 'register agent' || method === 'clone for new session';
}
