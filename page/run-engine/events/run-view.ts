import { EventIds } from './event-ids.ts';
import type { RunOrigin, RunStatus } from './event-types.ts';

/**
 * "live": events come as they happen, so one that is missing is noticed. "rehydrate": a run may begin
 * anywhere in its history.
 */
export type RunViewMode = 'live' | 'rehydrate';

/** What is known of a project's runs. A change gives another view; no change gives the same. */
export interface RunView {
  readonly projectId: string;
  readonly mode: RunViewMode;
  readonly seenEventIds: EventIds;
  /** The highest place in the cloud's order of events. */
  readonly currentCursor: number;
  /** The last snapshot didn't hold all of the history. */
  readonly eventsTruncated: boolean;
  readonly lastSyncedAt: string | null;
  /** Something is missing: the view must catch up or be built anew. */
  readonly needsResync: boolean;
  readonly resyncReason: string | null;
  readonly resyncTargetCursor: number | null;
  readonly runs: ReadonlyMap<string, RunSummary>;
  readonly artifactsByRun: ReadonlyMap<string, readonly ProjectedArtifact[]>;
  /** Oldest first. */
  readonly legacySteps: readonly LegacyStepEntry[];
}

export interface RunSummary {
  readonly runId: string;
  readonly status: RunStatus | 'unknown';
  /** Of the last event of its journal; 0 when none came. */
  readonly lastSequence: number;
  readonly runVersion: number;
  readonly updatedAt: string;
  readonly origin: RunOrigin | null;
  readonly resumeBlockedReason: string | null;
  /** These two come from the run list only. */
  readonly latestAttempt?: { readonly attemptNumber: number; readonly status: string } | null;
  readonly totalAttemptElapsedMs?: number | null;
}

/** A step of the chat stream, or the event of the journal that tells the same. */
export interface LegacyStepEntry {
  readonly eventId: string;
  readonly stepId: unknown;
  readonly taskId: string;
  readonly projectId: string;
  readonly step: string;
  readonly data: unknown;
  /** In seconds. */
  readonly timestamp: number | null;
  readonly runSequence: number;
  readonly cloudCursor: number | null;
  readonly source: string;
  /** The event by which the other of the two told it, too. */
  readonly crossLaneEventIds?: readonly string[];
}

/** A file that a run produced. */
export interface ProjectedArtifact {
  readonly artifactId: string;
  readonly runId: string;
  readonly name: string;
  readonly relativePath: string;
  readonly changeType: 'generated' | 'changed';
  readonly size: number | null;
  readonly modifiedAt: number | null;
  readonly uploadPolicy: string | null;
  readonly localPathAvailable: boolean;
  readonly assetRef?: ArtifactAssetRef;
}

/** Where the cloud keeps it. */
export interface ArtifactAssetRef {
  readonly key: string;
  readonly chatFileId?: number;
  readonly bucket?: string;
  readonly filename?: string;
  readonly size?: number;
  readonly contentType?: string;
}

/** What a server knows of a project's runs. */
export interface ProjectRunSnapshot {
  project_id: string;
  /** 0 when it comes from this computer. */
  current_cursor: number;
  runs: SnapshotRunRecord[];
  /** Oldest first; events of the wire, or such as have been read already. */
  recent_events: readonly unknown[];
  /** Only the files count that they tell of. */
  artifact_events?: readonly unknown[];
  events_truncated: boolean;
}

export interface SnapshotRunRecord {
  run_id: string;
  status: string;
  /** Of the event that the server would send next. */
  expected_next_run_sequence: number;
  updated_at: string;
  run_version?: number;
  version?: number;
  origin?: string | null;
  resume_blocked_reason?: string | null;
}

export function createRunView(projectId: string, mode: RunViewMode): RunView {
  return {
    projectId,
    mode,
    seenEventIds: EventIds.of(),
    currentCursor: 0,
    eventsTruncated: false,
    lastSyncedAt: null,
    ...IN_STEP,
    runs: new Map(),
    artifactsByRun: new Map(),
    legacySteps: [],
  };
}

export const IN_STEP = { needsResync: false, resyncReason: null, resyncTargetCursor: null };

/** After a gap has been filled up to a cursor. What was wrong for another reason stays so. */
export function completeGapResync(view: RunView, cursor: number): RunView {
  const { needsResync, resyncReason, resyncTargetCursor, currentCursor } = view;
  const isGap = /^(cloud_cursor|run_sequence)_gap:/.test(resyncReason ?? '');
  const isFilled = currentCursor >= cursor && (resyncTargetCursor ?? 0) <= currentCursor;
  return needsResync && isGap && isFilled ? { ...view, ...IN_STEP } : view;
}
