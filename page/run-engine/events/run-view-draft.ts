/*
 * Folds the events of one project into a view of its runs and their artifacts. An event passes
 * checks of project, origin, repetition and gaps before it changes a run; one that fails them only
 * marks the view as needing a resync, which `adopt` or `completeGapResync` can clear. State is
 * changed in place, while `publish` hands out a copy and reuses it until the next change.
 */
import { readManifest, readUpload } from './artifacts.ts';
import {
  INTERACTION_STATUS_MAP,
  isRunOrigin,
  RUN_EVENT_STATUS_MAP,
  RUN_STATUSES,
} from './event-types.ts';
import type { CanonicalRunEvent } from './run-event.ts';
import type {
  ProjectRunSnapshot,
  RunSummary,
  RunView,
  RunViewMode,
  SnapshotRunRecord,
} from './run-view.ts';

/** The effect of an event. "out-of-step": it can't be applied yet, and the view needs a resync. */
export type Outcome = 'applied' | 'ignored' | 'out-of-step';

const MAX_ARTIFACT_RUNS = 1000;

/**
 * Spread wherever the view is in step, so that the three fields are reset together.
 */
const IN_STEP = { needsResync: false, resyncReason: null, resyncTargetCursor: null };

/** Applies events to a run view until it is published. */
export class RunViewDraft {
  private readonly runs = new Map<string, RunSummary>();
  /** The latest state; its `runs` are those above. */
  private readonly fields: { -readonly [Name in keyof RunView]: RunView[Name] };
  /**
   * Null after a change. Code that alters the state must reset it, or `publish` keeps returning
   * the old view.
   */
  private published: RunView | null = null;

  constructor(projectId: string, mode: RunViewMode) {
    this.fields = {
      projectId,
      mode,
      currentCursor: 0,
      eventsTruncated: false,
      lastSyncedAt: null,
      ...IN_STEP,
      runs: this.runs,
      artifactsByRun: new Map(),
    };
  }

  run(runId: string): RunSummary | undefined {
    return this.runs.get(runId);
  }

  /** Whether this event or a later one of the journal has been applied. */
  covers({ cloudCursor, runId, runSequence }: CanonicalRunEvent): boolean {
    // Either position is enough. An event without a cursor is judged by its sequence alone.
    if (cloudCursor !== null && cloudCursor <= this.fields.currentCursor) return true;
    return runSequence <= (this.runs.get(runId)?.lastSequence ?? 0);
  }

  apply(event: CanonicalRunEvent): Outcome {
    const { projectId, runId, cloudCursor, createdAt } = event;
    // This and the origin check come before `covers`, so that a conflict is reported even for an
    // old sequence. Having no gap as its reason, it isn't cleared by completeGapResync.
    if (projectId !== this.fields.projectId) {
      return this.fallOutOfStep(`project_scope_mismatch:${projectId}`, null);
    }
    const run = this.runs.get(runId);
    if (run?.origin && event.origin && run.origin !== event.origin) {
      const reason = `run_origin_conflict:${runId}:${run.origin}:${event.origin}`;
      return this.fallOutOfStep(reason, cloudCursor);
    }
    if (this.covers(event)) return 'ignored';
    const gap = this.gapBefore(event, run);
    if (gap) return this.fallOutOfStep(gap, cloudCursor);

    this.runs.set(runId, nextSummary(event, run));
    this.applyArtifacts(event);
    const currentCursor = cloudCursor ?? this.fields.currentCursor;
    // Also drops the published view, which the two direct writes above rely on.
    this.change({ currentCursor, lastSyncedAt: createdAt });
    return 'applied';
  }

  setRun(run: RunSummary): void {
    // Stores the very object it is given, so a caller can later compare identities to see whether
    // the run has changed.
    this.runs.set(run.runId, run);
    this.published = null;
  }

  /** Adds the server's information about runs whose events have been applied. Now the view is live. */
  adopt(snapshot: ProjectRunSnapshot): void {
    // Runs that the snapshot doesn't list stay as they are.
    for (const record of snapshot.runs) {
      this.runs.set(record.run_id, listedSummary(record, this.runs.get(record.run_id)));
    }
    this.change({
      mode: 'live',
      currentCursor: snapshot.current_cursor,
      eventsTruncated: snapshot.events_truncated,
      ...IN_STEP,
    });
  }

  /** Call this when no more events are missing. Returns whether that was all that the view needed. */
  completeGapResync(): boolean {
    const { resyncReason, resyncTargetCursor, currentCursor } = this.fields;
    const isGap = /^(cloud_cursor|run_sequence)_gap:/.test(resyncReason ?? '');
    // With a target of 50 and a cursor of 48, the view stays out of step. A gap without a target
    // counts as 0 and is cleared.
    if (!isGap || (resyncTargetCursor ?? 0) > currentCursor) return false;
    this.change(IN_STEP);
    return true;
  }

  /** Returns the same view until something changes. */
  publish(): RunView {
    // The runs are copied because the draft goes on changing its map. The artifact map is replaced
    // on each change, so it can be shared.
    this.published ??= { ...this.fields, runs: new Map(this.runs) };
    return this.published;
  }

  private change(fields: Partial<RunView>): void {
    Object.assign(this.fields, fields);
    this.published = null;
  }

  private fallOutOfStep(resyncReason: string, resyncTargetCursor: number | null): Outcome {
    const { fields } = this;
    const isKnown =
      fields.resyncReason === resyncReason && fields.resyncTargetCursor === resyncTargetCursor;
    // The same trouble again isn't news: callers see no change and needn't notify anyone.
    if (isKnown) return 'ignored';
    this.change({ needsResync: true, resyncReason, resyncTargetCursor });
    return 'out-of-step';
  }

  private gapBefore(event: CanonicalRunEvent, run: RunSummary | undefined): string | null {
    const { currentCursor, mode } = this.fields;
    const { cloudCursor, runId, runSequence } = event;
    const nextSequence = (run?.lastSequence ?? 0) + 1;
    // After sequence 4, event 7 gives a gap of `5:7`. Unless the view is live, an unknown run may
    // begin at any sequence.
    if (runSequence > nextSequence && (run || mode === 'live')) {
      return `run_sequence_gap:${runId}:${nextSequence}:${runSequence}`;
    }
    const nextCursor = currentCursor + 1;
    // Likewise, a cursor of 0 accepts any first position unless the view is live. After 10, cursor
    // 13 gives `11:13`.
    if ((cloudCursor ?? 0) > nextCursor && (currentCursor > 0 || mode === 'live')) {
      return `cloud_cursor_gap:${nextCursor}:${cloudCursor}`;
    }
    return null;
  }

  private applyArtifacts({ eventType, payload, runId }: CanonicalRunEvent): void {
    const read = ARTIFACT_READERS.get(eventType);
    if (!read) return;
    const byRun = new Map(this.fields.artifactsByRun);
    byRun.set(runId, read(payload, byRun.get(runId) ?? [], runId));
    // A map keeps the order of first insertion, so this is the run whose artifacts came first,
    // even if it got more since. One event adds at most one run, so removing one is enough.
    const [oldest] = byRun.keys();
    if (byRun.size > MAX_ARTIFACT_RUNS && oldest !== undefined) byRun.delete(oldest);
    this.fields.artifactsByRun = byRun;
  }
}

const ARTIFACT_READERS = new Map([
  ['artifact.manifest.finalized', readManifest],
  ['artifact.uploaded', readUpload],
]);

/**
 * Fields that events don't tell are carried over from the known run. The blocked reason stands
 * before the spread, so null is just the default.
 */
function nextSummary(event: CanonicalRunEvent, run: RunSummary | undefined): RunSummary {
  return {
    resumeBlockedReason: null,
    ...run,
    runId: event.runId,
    status: nextStatus(event, run),
    lastSequence: event.runSequence,
    runVersion: Math.max(run?.runVersion ?? 0, event.runVersion),
    updatedAt: event.createdAt,
    origin: run?.origin ?? event.origin ?? null,
  };
}

function nextStatus(event: CanonicalRunEvent, run: RunSummary | undefined): RunSummary['status'] {
  const { eventType, payload, legacyStep } = event;
  // Comes first because it applies whatever the status was, unlike the rule for `running` below.
  if (INTERACTION_STATUS_MAP.get(eventType) === 'resolved' && payload.continued_attempt === true)
    return 'running';
  const reported =
    RUN_EVENT_STATUS_MAP.get(eventType) ?? (legacyStep === 'end' ? 'completed' : null);
  // An unknown run whose first event reports no status counts as running.
  if (!run) return reported ?? 'running';
  // Only an interrupted run can start running again.
  if (reported === 'running' && run.status !== 'interrupted') return run.status;
  return reported ?? run.status;
}

function listedSummary(record: SnapshotRunRecord, run: RunSummary | undefined): RunSummary {
  const { run_id, status, updated_at, origin, resume_blocked_reason } = record;
  const listed = RUN_STATUSES.find((known) => known === status) ?? 'unknown';
  // Without any version, -1 lets a known run keep its status and time.
  const version = record.run_version ?? record.version ?? -1;
  // On equal versions, the status from the events wins.
  const knowsMore = run !== undefined && run.runVersion >= version;
  // If the server expects sequence 8 next, the last one is at least 7, and `covers` then ignores
  // the events up to it.
  return {
    runId: run_id,
    status: knowsMore ? run.status : listed,
    updatedAt: knowsMore ? run.updatedAt : updated_at,
    lastSequence: Math.max(run?.lastSequence ?? 0, record.expected_next_run_sequence - 1),
    runVersion: Math.max(run?.runVersion ?? 0, version),
    // Null means that the server knows of no origin; undefined, that it doesn't say.
    origin: origin === undefined ? (run?.origin ?? null) : isRunOrigin(origin) ? origin : null,
    resumeBlockedReason: resume_blocked_reason ?? run?.resumeBlockedReason ?? null,
  };
}
