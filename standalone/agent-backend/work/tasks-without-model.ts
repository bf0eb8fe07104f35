import { randomUUID } from 'node:crypto';
import { splitTriggerContext } from '#api/trigger-context.ts';
import { say } from '../../texts/index.ts';
import type { ToolCall } from './model/model.ts';
import type { Task } from './team.ts';

const ACTION =
  /\b(?:run|execute)\s+`([^`]+)`|\b(?:open|visit|go to|show)\s+<?(https?:\/\/[^\s<>"')]+)/gi;

/** A command or an address that a message names literally. */
export interface LiteralAction {
  words: string;
  call: ToolCall;
}

/**
 * Returns what can be done without a model. Empty if the message names nothing literally, or is
 * about something else.
 */
export function literalActions(message: string): LiteralAction[] {
  const { own } = splitTriggerContext(message);
  const begins = own
    .trim()
    .replace(/^(?:please|now|then)[\s,]+/i, '')
    .search(ACTION);
  if (begins !== 0) return [];
  return [...own.matchAll(ACTION)].map(([words, command, url]) => {
    const call = command
      ? { name: 'run_command', input: { command } }
      : { name: 'open_page', input: { url } };
    return { words, call: { id: randomUUID(), ...call } };
  });
}

export function needsModel(): string {
  return say(
    'This needs a model, and none is connected. Choose one in Settings > Models and send your message again. Without a model Quelix only does what a message names literally: "Run `ls`", or "Open https://example.com".',
  );
}

/** Each task follows the previous one, in the message's order. */
export function literalPlan(message: string): { title: string; tasks: Task[] } {
  const tasks = literalActions(message).map(({ words, call }, index) => ({
    id: String(index + 1),
    content: words,
    agent: call.name === 'open_page' ? 'browser_agent' : 'developer_agent',
    depends_on: index > 0 ? [String(index)] : [],
  }));
  return { title: message.slice(0, 60), tasks };
}

/** Tells the user the result of each action. */
export function literalAnswer(actions: LiteralAction[], results: string[]): string {
  if (actions.length === 1) return results.map(fenced).join();
  return results
    .map((result, index) => `**${actions[index]?.words}**\n\n${fenced(result)}`)
    .join('\n\n');
}

/** The refs in a page are only useful to agents. */
function fenced(result: string): string {
  const text = result.replace(/^\[e\d+\] \w+ /gm, '');
  const longest = Math.max(2, ...(text.match(/`+/g) ?? []).map((ticks) => ticks.length));
  const fence = '`'.repeat(longest + 1);
  return `${fence}\n${text}\n${fence}`;
}
