/*
 * Turns a snapshot of a project's history into a run view. Its events are applied to an empty
 * draft first, then the server's run records are laid over the result, and files from older events
 * are added. If a previous view of the same project is given, the two are merged, and each part of
 * the view has its own rule for which side wins.
 */
import { EventIds } from './event-ids.ts';
import { isRunOrigin, isRunStatus } from './event-types.ts';
import { reduceRunEvents, toCanonicalEvent, VIEW_LIMITS } from './reduce-run-events.ts';
import { CANONICAL_SOURCE, CHAT_STEP_SOURCE, normalizeRunEvent } from './run-event.ts';
import {
  createRunView,
  IN_STEP,
  type LegacyStepEntry,
  type ProjectRunSnapshot,
  type RunSummary,
  type RunView,
  type SnapshotRunRecord,
} from './run-view.ts';
import { RunViewDraft } from './run-view-draft.ts';

/** Adds the server's information about runs whose events have been applied. */
export function adoptSnapshot(draft: RunViewDraft, snapshot: ProjectRunSnapshot): void {
  // Needs the events to be applied already, because `summaryOf` compares each record with the run
  // that they produced.
  for (const record of snapshot.runs) {
    draft.setRun(summaryOf(record, draft.run(record.run_id)));
  }
  draft.change({
    currentCursor: snapshot.current_cursor,
    eventsTruncated: snapshot.events_truncated,
    ...IN_STEP,
  });
}

function summaryOf(record: SnapshotRunRecord, run: RunSummary | undefined): RunSummary {
  const { run_id, status, updated_at, origin, resume_blocked_reason } = record;
  // A record without a version counts as -1, so a run with version 0 or higher keeps its status.
  // On a tie the run also wins: at version 3 it yields only to a record of version 4 or more.
  const version = record.run_version ?? record.version ?? -1;
  const knowsMore = run !== undefined && run.runVersion >= version;
  // The sequence never moves back: if the record expects 8 next, the run is at 7, unless its
  // events have already reached 9.
  return {
    runId: run_id,
    ...(knowsMore
      ? { status: run.status, updatedAt: run.updatedAt }
      : { status: isRunStatus(status) ? status : 'unknown', updatedAt: updated_at }),
    lastSequence: Math.max(run?.lastSequence ?? 0, record.expected_next_run_sequence - 1),
    runVersion: Math.max(run?.runVersion ?? 0, version),
    // Null means that the server knows of no origin; undefined, that it doesn't say.
    origin: origin === undefined ? (run?.origin ?? null) : isRunOrigin(origin) ? origin : null,
    resumeBlockedReason: resume_blocked_reason ?? run?.resumeBlockedReason ?? null,
  };
}

/** Builds a view from a snapshot and keeps what a previous view of the project knew in addition. */
export function rehydrateRunView(snapshot: ProjectRunSnapshot, previous?: RunView): RunView {
  const draft = new RunViewDraft(createRunView(snapshot.project_id, 'rehydrate'), VIEW_LIMITS);
  for (const event of snapshot.recent_events) draft.apply(toCanonicalEvent(event));
  adoptSnapshot(draft, snapshot);
  const view = withArtifacts(draft.publish(), snapshot.artifact_events ?? []);
  return previous?.projectId === view.projectId ? mergeViews(view, previous, snapshot) : view;
}

/** These events are old and out of order, so only their files are used. */
function withArtifacts(view: RunView, events: readonly unknown[]): RunView {
  if (events.length === 0) return view;
  const fileEvents = events.map((event) => ({
    ...normalizeRunEvent(event),
    cloudCursor: null,
    source: CHAT_STEP_SOURCE,
  }));
  const { state } = reduceRunEvents(view.projectId, fileEvents, 'rehydrate');
  // For a run that is in both maps, the entry from these events replaces the other one whole.
  return { ...view, artifactsByRun: new Map([...view.artifactsByRun, ...state.artifactsByRun]) };
}

function mergeViews(view: RunView, previous: RunView, snapshot: ProjectRunSnapshot): RunView {
  const { needsResync, resyncReason, resyncTargetCursor } = previous;
  // A resync request outlives the merge only if the snapshot stops short of its target: with
  // target 50, a cursor of 40 keeps the request and 50 ends it. Without a target, a cursor of 0 or
  // more ends it.
  const isBehind = needsResync && snapshot.current_cursor < (resyncTargetCursor ?? 0);
  return {
    ...view,
    seenEventIds: EventIds.of([...previous.seenEventIds, ...view.seenEventIds]),
    currentCursor: Math.max(view.currentCursor, previous.currentCursor),
    runs: mergeRuns(view, previous, snapshot.runs),
    artifactsByRun: new Map([...previous.artifactsByRun, ...view.artifactsByRun]),
    legacySteps: mergeSteps(view.legacySteps, previous.legacySteps),
    ...(isBehind && { needsResync, resyncReason, resyncTargetCursor }),
  };
}

function mergeRuns(
  view: RunView,
  previous: RunView,
  records: SnapshotRunRecord[],
): RunView['runs'] {
  const runs = new Map(view.runs);
  // Includes runs whose origin the server gives as null, since that is an answer too. For these,
  // the snapshot's origin stands even if the rest of the run comes from the previous view.
  const named = new Set(records.filter((one) => one.origin !== undefined).map((one) => one.run_id));
  for (const known of previous.runs.values()) {
    const run = runs.get(known.runId);
    // The higher sequence wins, and `updatedAt` decides only between equal ones. A full tie leaves
    // the snapshot's run in place.
    const isNewer =
      !run ||
      known.lastSequence > run.lastSequence ||
      (known.lastSequence === run.lastSequence && known.updatedAt > run.updatedAt);
    if (!isNewer) continue;
    const origin = run && named.has(run.runId) ? run.origin : (known.origin ?? run?.origin ?? null);
    runs.set(known.runId, { ...known, origin });
  }
  return runs;
}

function mergeSteps(
  steps: readonly LegacyStepEntry[],
  previous: readonly LegacyStepEntry[],
): LegacyStepEntry[] {
  const byStep = new Map<string, LegacyStepEntry>();
  for (const entry of [...steps, ...previous]) {
    // A step id of 3 and one of '3' give the same key. The new view's steps come first, so their
    // entry is the one kept.
    const key = JSON.stringify([entry.taskId, String(entry.stepId)]);
    if (!byStep.has(key)) byStep.set(key, entry);
  }
  return [...byStep.values()].sort(compareSteps);
}

/** Not a total order, because steps from different sources can only be compared by time. */
function compareSteps(a: LegacyStepEntry, b: LegacyStepEntry): number {
  const areOfOneJournal =
    a.taskId === b.taskId && a.source === CANONICAL_SOURCE && b.source === CANONICAL_SOURCE;
  // A comparison that doesn't apply gives false and a tie gives 0, so both fall through to the
  // next. If nothing decides, the sort leaves the two entries in the order in which they were
  // merged.
  return (
    (areOfOneJournal && a.runSequence - b.runSequence) ||
    (a.timestamp !== null && b.timestamp !== null && a.timestamp - b.timestamp) ||
    (a.cloudCursor !== null && b.cloudCursor !== null && a.cloudCursor - b.cloudCursor) ||
    0
  );
}
