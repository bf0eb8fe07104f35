/*
 * Converts one logged step into the items displayed for it. The step's kind decides first: what
 * the agent says and notices become messages, a toolkit activation becomes a tool item, and other
 * steps yield nothing. The tool's title, fold key and input are derived from its toolkit, method
 * and message, while the entry's end, if present, supplies output and status.
 */
import { translate } from '#page/foundation/texts/translation.ts';
import {
  type AgentLogEntry,
  formatToolTitle,
  isAskHumanTool,
  isPreparation,
  isSearch,
  normalizeToolToken,
  toDisplayText,
} from '#page/run-engine/chat/index.ts';
import { trimBlankLines } from '../tool-calls.ts';
import type { MessageItem, ToolItem, WorkLogEntry, WorkLogItem } from './log-records.ts';

/** What the log shows of one step: a call of a tool, perhaps with what the agent says about it, or a message. */
export function readItems({ entry, agentName }: WorkLogEntry): WorkLogItem[] {
  const { step, data, end, key } = entry;
  const text = textOf(data);
  // Empty text gives an empty list, so the result can be returned or spread unchecked. The
  // prefixes m- and t- keep the ids apart when one step yields both a message and a tool.
  const say = (said: string, source: MessageItem['source'], running = false): MessageItem[] =>
    said ? [{ kind: 'message', id: `m-${key}`, text: said, source, running }] : [];
  if (step === 'activate_agent') return say(text, 'reasoning');
  if (step === 'notice') return say(noticeText(data), 'notice');
  if (step !== 'activate_toolkit') return [];

  const toolkit = toDisplayText(data.toolkit_name) || translate('chat.timeline-tool');
  const method = toDisplayText(data.method_name);
  if (toolkit.toLowerCase() === 'notice') return say(text, 'notice');
  if (!text && !method) return [];
  const isPreparing = isPreparationEntry(entry);
  const isQuestion = isAskHumanTool(toolkit, method);
  const tool: ToolItem = {
    kind: 'tool',
    id: `t-${key}`,
    rowTitle: isPreparing ? `${agentName} · ${toolkit}` : formatToolTitle(toolkit, method),
    isQuestion,
    provider: getSearchProviderLabel(toolkit, method),
    foldKey: getToolFoldKey(toolkit, method),
    input: isQuestion ? '' : text,
    output: isQuestion || !end ? '' : textOf(end),
    status: end ? 'done' : 'running',
  };
  // A narrated call puts its sentence above the tool as a message, which counts as running until
  // the call has an end.
  const isNarrated = !isPreparing && !isQuestion && isNarrationText(text);
  return isNarrated ? [...say(text, 'toolkit_message', !end), tool] : [tool];
}

/** Whether a step shows how the agents are prepared. */
export function isPreparationEntry({ step, data }: AgentLogEntry): boolean {
  return step === 'activate_toolkit' && isPreparation(toDisplayText(data.method_name));
}

function textOf({ message }: AgentLogEntry['data']): string {
  return trimBlankLines(toDisplayText(message));
}

function noticeText(data: AgentLogEntry['data']): string {
  // The fallbacks apply to null and undefined alone, so an empty title still keeps message_title
  // from being used.
  const title = toDisplayText(data.title ?? data.message_title).trim();
  const body = toDisplayText(data.notice ?? data.message_description ?? data.message).trim();
  return [title, body].filter(Boolean).join(' · ');
}

function getSearchProviderLabel(toolkit: string, method: string): string | undefined {
  if (normalizeToolToken(toolkit) !== 'searchtoolkit') return undefined;
  const token = normalizeToolToken(method);
  if (token.includes('querit')) return 'Querit';
  return token.includes('google') ? 'Google' : undefined;
}

/** Consecutive calls with the same key are merged into one line. Undefined for unnamed tools. */
function getToolFoldKey(toolkit: string, method: string): string | undefined {
  const [tool, action] = [normalizeToolToken(toolkit), normalizeToolToken(method)];
  if (!tool || !action) return undefined;
  // Searches of one toolkit share a key whatever their method, so different search methods in a
  // row can fold together.
  return `${tool}::${isSearch(toolkit, method) ? 'search' : action}`;
}

/** Whether a tool's input is a sentence written for people rather than data. */
export function isNarrationText(text: string): boolean {
  const trimmed = text.trim();
  if (trimmed.length < 12 || !/[a-z]/i.test(trimmed)) return false;
  // Rejects text that opens like JSON, markup, a URL or an assignment. "path = a b c" is long
  // enough and has enough words but fails here, while "Read the file" passes with 13 characters
  // and three words.
  if (/^(?:[{[<]|https?:\/\/|[a-z_]\w*\s*=)/i.test(trimmed)) return false;
  return trimmed.split(/\s+/).length >= 3;
}
