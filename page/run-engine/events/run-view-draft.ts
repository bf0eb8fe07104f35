import type { TaskFileEntry } from '../chat/task/task-types.ts';
import { readManifest, readUpload } from './artifacts.ts';
import { INTERACTION_STATUS_MAP, RUN_EVENT_STATUS_MAP } from './event-types.ts';
import type { CanonicalRunEvent } from './run-event.ts';
import type { RunSummary, RunView } from './run-view.ts';

type PlainFields = Pick<
  RunView,
  | 'mode'
  | 'currentCursor'
  | 'eventsTruncated'
  | 'needsResync'
  | 'resyncReason'
  | 'resyncTargetCursor'
>;

/** The effect of an event. "out-of-step": it can't be applied yet, and the view needs a resync. */
export type Outcome = 'applied' | 'ignored' | 'out-of-step';

const MAX_ARTIFACT_RUNS = 1000;

/** Applies events to a run view until it is published. */
export class RunViewDraft {
  private readonly runs: Map<string, RunSummary>;
  private readonly artifacts: Map<string, readonly TaskFileEntry[]>;
  /** Only the plain values are up to date; collections are set by `publish`. */
  private readonly fields: { -readonly [Name in keyof RunView]: RunView[Name] };
  private isSaved = true;
  private hasNewArtifacts = false;

  constructor(private view: RunView) {
    this.runs = new Map(view.runs);
    this.artifacts = new Map(view.artifactsByRun);
    this.fields = { ...view };
  }

  get resyncReason(): string | null {
    return this.fields.resyncReason;
  }

  run(runId: string): RunSummary | undefined {
    return this.runs.get(runId);
  }

  /** Whether this event or a later one of the journal has been applied. */
  covers({ cloudCursor, runId, runSequence }: CanonicalRunEvent): boolean {
    if (cloudCursor !== null && cloudCursor <= this.fields.currentCursor) return true;
    return runSequence <= (this.runs.get(runId)?.lastSequence ?? 0);
  }

  apply(event: CanonicalRunEvent): Outcome {
    const { projectId, runId, cloudCursor, createdAt } = event;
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
    this.fields.currentCursor = Math.max(this.fields.currentCursor, cloudCursor ?? 0);
    this.fields.lastSyncedAt = createdAt;
    this.isSaved = false;
    return 'applied';
  }

  change(fields: Partial<PlainFields>): void {
    Object.assign(this.fields, fields);
    this.isSaved = false;
  }

  setRun(run: RunSummary): void {
    this.runs.set(run.runId, run);
    this.isSaved = false;
  }

  /** Returns the view within its limits, and the same one until something changes. */
  publish(): RunView {
    if (this.isSaved) return this.view;
    this.view = {
      ...this.fields,
      runs: new Map(this.runs),
      artifactsByRun: this.hasNewArtifacts ? new Map(this.artifacts) : this.view.artifactsByRun,
    };
    this.hasNewArtifacts = false;
    this.isSaved = true;
    return this.view;
  }

  private fallOutOfStep(resyncReason: string, resyncTargetCursor: number | null): Outcome {
    const { fields } = this;
    const isKnown =
      fields.resyncReason === resyncReason && fields.resyncTargetCursor === resyncTargetCursor;
    if (isKnown) return 'ignored';
    this.change({ needsResync: true, resyncReason, resyncTargetCursor });
    return 'out-of-step';
  }

  private gapBefore(event: CanonicalRunEvent, run: RunSummary | undefined): string | null {
    const { currentCursor, mode } = this.fields;
    const { cloudCursor, runId, runSequence } = event;
    const nextSequence = (run?.lastSequence ?? 0) + 1;
    if (runSequence > nextSequence && (run || mode === 'live')) {
      return `run_sequence_gap:${runId}:${nextSequence}:${runSequence}`;
    }
    const nextCursor = currentCursor + 1;
    if ((cloudCursor ?? 0) > nextCursor && (currentCursor > 0 || mode === 'live')) {
      return `cloud_cursor_gap:${nextCursor}:${cloudCursor}`;
    }
    return null;
  }

  private applyArtifacts({ eventType, payload, runId }: CanonicalRunEvent): void {
    const read = ARTIFACT_READERS.get(eventType);
    if (!read) return;
    const artifacts = read(payload, this.artifacts.get(runId) ?? [], runId);
    const isFull = this.artifacts.size >= MAX_ARTIFACT_RUNS && !this.artifacts.has(runId);
    const [oldest] = this.artifacts.keys();
    if (isFull && oldest !== undefined) this.artifacts.delete(oldest);
    this.artifacts.set(runId, artifacts);
    this.hasNewArtifacts = true;
  }
}

const ARTIFACT_READERS = new Map([
  ['artifact.manifest.finalized', readManifest],
  ['artifact.uploaded', readUpload],
]);

function nextSummary(event: CanonicalRunEvent, run: RunSummary | undefined): RunSummary {
  const { lastSequence = 0, runVersion = 0 } = run ?? {};
  return {
    runId: event.runId,
    status: nextStatus(event, run),
    lastSequence: Math.max(lastSequence, event.runSequence),
    runVersion: Math.max(runVersion, event.runVersion),
    updatedAt: event.createdAt,
    origin: run?.origin ?? event.origin ?? null,
    resumeBlockedReason: run?.resumeBlockedReason ?? null,
    latestAttempt: run?.latestAttempt,
    totalAttemptElapsedMs: run?.totalAttemptElapsedMs,
  };
}

function nextStatus(event: CanonicalRunEvent, run: RunSummary | undefined): RunSummary['status'] {
  const { eventType, payload, legacyStep } = event;
  if (INTERACTION_STATUS_MAP.get(eventType) === 'resolved' && payload.continued_attempt === true)
    return 'running';
  const reported =
    RUN_EVENT_STATUS_MAP.get(eventType) ?? (legacyStep === 'end' ? 'completed' : null);
  if (!run) return reported ?? 'running';
  // Only an interrupted run can start running again.
  const isResumed = reported === 'running' && run.status === 'interrupted';
  return !reported || (reported === 'running' && !isResumed) ? run.status : reported;
}
