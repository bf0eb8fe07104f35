/*
 * Reduces the calls of a segment to one label and one status. The label says what was done if the
 * calls share a method, and otherwise just how many there are. The status is worked out separately
 * and ignores the label.
 */
import { translate } from '#page/foundation/texts/translation.ts';
import { humanizeEventName } from '#page/run-engine/events/index.ts';
import { isFailureStatus, isInProgressStatus } from '../run-status.ts';
import type { TimelineCall } from './timeline-call.ts';

/**
 * The first match wins, so the order matters: run_search counts as searched, not as ran.
 */
const TOOL_VERB_RULES = [
  [/(^|_)search$|_search|^search_/, 'searched'],
  [/^read_|_read$/, 'read'],
  [/^write_|_write$/, 'wrote'],
  [/^browser_|_navigate$|^navigate/, 'browsed'],
  [/^list_|_list$/, 'listed'],
  [/^fetch_|_fetch$|^download/, 'fetched'],
  [/^run_|^exec|^shell|^terminal/, 'ran'],
  [/^create_|^new_/, 'created'],
  [/^update_|^edit_|^modify_/, 'edited'],
  [/^delete_|^remove_/, 'deleted'],
  [/^ask_|^request_/, 'asked'],
] as const;

/** Sums up calls in a few words, such as "Searched · 3 actions". */
export function buildSegmentLabel(calls: readonly TimelineCall[]): string {
  const [first] = calls;
  if (!first || calls.length === 1) return first?.title ?? '';
  const count = translate('chat.timeline-action-count', { count: calls.length });
  const method = first.methodName?.trim();
  // Calls with different methods, or without one, share no verb, so the count stands alone.
  if (!method || calls.some(({ methodName }) => methodName?.trim() !== method)) return count;
  const [, verb] = TOOL_VERB_RULES.find(([pattern]) => pattern.test(method.toLowerCase())) ?? [];
  const what = verb ? translate(`chat.timeline-${verb}`) : humanizeEventName(method).trim();
  return `${what} · ${count}`;
}

/** A failure counts more than calls that are still at work. */
export function summarizeCallsStatus(calls: readonly TimelineCall[]): TimelineCall['status'] {
  if (calls.some(({ status }) => isFailureStatus(status))) return 'failed';
  if (calls.some(({ status }) => isInProgressStatus(status))) return 'running';
  // The check of the length is needed because every() is true for an empty list; no calls count as
  // completed. So does a mix of cancelled and completed calls.
  const isCancelled = calls.length > 0 && calls.every(({ status }) => status === 'cancelled');
  return isCancelled ? 'cancelled' : 'completed';
}
