/*
 * Decides which kind of action a call was, from the strongest evidence to the weakest. A subagent
 * invocation settles it, then the declared semantic kind, then words in the method and tool names,
 * and last the toolkit's name. Whatever matches nothing is generic. Names are reduced to
 * lower-case tokens first, since the tables are written in that form.
 */
import type { ActivityNode } from '#page/run-engine/events/index.ts';

export type ActionKind =
  | 'subagent'
  | 'command'
  | 'browse'
  | 'plan'
  | 'write'
  | 'edit'
  | 'message'
  | 'search'
  | 'inspect'
  | 'generic';

const BY_MEANING: [string, ActionKind][] = [
  ['command_execution', 'command'],
  ['browser_operation', 'browse'],
  ['plan', 'plan'],
  ['plan_operation', 'plan'],
  ['workspace_writer', 'write'],
  ['file_change', 'edit'],
  ['git_conflict_resolution', 'edit'],
  ['git_integration', 'edit'],
];

/** The kind of action, by the first row that matches a word or a part of the tool's name. */
const BY_NAME: [ActionKind, words: string, parts?: string][] = [
  ['message', 'message notify', 'send_message message_to_user'],
  ['plan', 'todo plan'],
  ['edit', 'edit modify replace patch', 'apply_patch update_file'],
  ['write', 'write writer save draft', 'create_file workspace_writer'],
  ['command', 'exec execute shell terminal command', 'run_command'],
  ['search', 'search query research', 'web_search google_search'],
  ['browse', 'browser navigate visit click', 'open_url'],
  ['inspect', 'read list find glob inspect check view stat'],
];

const BY_TOOLKIT: [RegExp, ActionKind][] = [
  [/search/, 'search'],
  [/terminal|shell|command/, 'command'],
  [/browser/, 'browse'],
  [/human|message/, 'message'],
  [/todo|plan/, 'plan'],
];

/** Classifies what an agent did by the events of one call. */
export function classifyActionKind(nodes: readonly ActivityNode[]): ActionKind {
  if (nodes.some(({ subagentInvocation }) => subagentInvocation)) return 'subagent';
  const meanings = new Set(nodes.map(({ semanticKind }) => semanticKind));
  // Table order decides, not event order: with both file_change and command_execution among the
  // events, the result is command.
  const meant = BY_MEANING.find(([meaning]) => meanings.has(meaning));
  if (meant) return meant[1];

  const names = nodes.flatMap(({ methodName, toolName }) => [methodName, toolName].map(toToken));
  const joined = names.filter(Boolean).join(' ');
  const used = new Set(joined.split(/[_ ]/));
  const isTerminal = nodes.some(({ activityType }) => activityType === 'terminal');
  const named = BY_NAME.find(
    ([kind, words, parts = '']) =>
      words.split(' ').some((word) => used.has(word)) ||
      parts.split(' ').some((part) => part && joined.includes(part)) ||
      (kind === 'command' && isTerminal),
  );
  if (named) return named[0];
  const toolkits = nodes.map(({ toolkitName }) => toToken(toolkitName)).join(' ');
  return BY_TOOLKIT.find(([pattern]) => pattern.test(toolkits))?.[1] ?? 'generic';
}

/**
 * Each run of other characters becomes one underscore, so "Web Search!" gives web_search. A
 * missing name gives an empty token.
 */
function toToken(name: string | undefined): string {
  return (name ?? '')
    .toLowerCase()
    .replace(/[^a-z\d]+/g, '_')
    .replace(/^_|_$/g, '');
}
