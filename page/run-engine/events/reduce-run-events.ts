/*
 * Folds a list of events into a run view in one pass: a draft begun from the previous view takes
 * them in order and is published once at the end. Events that are out of step become resync
 * requests, but only in live mode.
 */
import { asRecord } from './json-value.ts';
import { type CanonicalRunEvent, normalizeRunEvent } from './run-event.ts';
import { createRunView, type RunView, type RunViewMode } from './run-view.ts';
import { RunViewDraft, type RunViewLimits } from './run-view-draft.ts';

/**
 * With this byte limit, in practice only the count restricts the steps.
 */
export const VIEW_LIMITS: RunViewLimits = {
  seenEventIds: 10_000,
  legacySteps: { count: 5000, bytes: Number.MAX_SAFE_INTEGER },
};

export interface ResyncRequest {
  type: 'request_resync';
  reason: string;
}

/** Applies events, parsed or not, to a view. */
export function reduceRunEvents(
  projectId: string,
  events: readonly unknown[],
  mode: RunViewMode,
  previous: RunView = createRunView(projectId, mode),
): { state: RunView; effects: ResyncRequest[] } {
  const draft = new RunViewDraft(previous, VIEW_LIMITS);
  const effects: ResyncRequest[] = [];
  for (const event of events) {
    const isOutOfStep = draft.apply(toCanonicalEvent(event)) === 'out-of-step';
    if (!isOutOfStep || mode !== 'live') continue;
    effects.push({ type: 'request_resync', reason: draft.resyncReason ?? 'unknown_gap' });
  }
  return { state: draft.publish(), effects };
}

export function toCanonicalEvent(event: unknown): CanonicalRunEvent {
  // Anything that isn't a record yields neither field, so it goes to `normalizeRunEvent`. Only
  // these two fields are checked before the cast.
  const { eventId, runSequence } = asRecord(event);
  const isRead = eventId !== undefined && runSequence !== undefined;
  return isRead ? (event as CanonicalRunEvent) : normalizeRunEvent(event);
}
