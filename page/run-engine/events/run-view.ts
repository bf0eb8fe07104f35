import type { TaskFileEntry } from '../chat/task/task-types.ts';
import type { RunOrigin, RunStatus } from './event-types.ts';

/**
 * "live": events arrive as they happen, so gaps are detected. "rehydrate": a run may start anywhere in its
 * history.
 */
export type RunViewMode = 'live' | 'rehydrate';

/** What is known about a project's runs. Immutable, and replaced only when something changes. */
export interface RunView {
  readonly projectId: string;
  readonly mode: RunViewMode;
  /** The highest position seen in the cloud's order of events. */
  readonly currentCursor: number;
  /** The last snapshot was incomplete. */
  readonly eventsTruncated: boolean;
  readonly lastSyncedAt: string | null;
  /** Events are missing, so the view must catch up or be rebuilt. */
  readonly needsResync: boolean;
  readonly resyncReason: string | null;
  readonly resyncTargetCursor: number | null;
  readonly runs: ReadonlyMap<string, RunSummary>;
  readonly artifactsByRun: ReadonlyMap<string, readonly TaskFileEntry[]>;
}

export interface RunSummary {
  readonly runId: string;
  readonly status: RunStatus | 'unknown';
  /** Sequence of the last journal event; 0 if there was none. */
  readonly lastSequence: number;
  readonly runVersion: number;
  readonly updatedAt: string;
  readonly origin: RunOrigin | null;
  readonly resumeBlockedReason: string | null;
  /** This and the next field come from the run list only. */
  readonly latestAttempt?: { readonly attemptNumber: number; readonly status: string } | null;
  readonly totalAttemptElapsedMs?: number | null;
}

/** A service's description of a project's runs. */
export interface ProjectRunSnapshot {
  project_id: string;
  /** 0 if it comes from this computer. */
  current_cursor: number;
  runs: SnapshotRunRecord[];
  /** Oldest first, parsed or not. */
  recent_events: readonly unknown[];
  events_truncated: boolean;
}

export interface SnapshotRunRecord {
  run_id: string;
  status: string;
  /** The sequence of the next event to come. */
  expected_next_run_sequence: number;
  updated_at: string;
  run_version?: number;
  version?: number;
  origin?: string | null;
  resume_blocked_reason?: string | null;
}
