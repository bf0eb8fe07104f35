import type { RunRecord } from '#api/backend.ts';
import { FINISHED_RUN_STATUSES, parseJournalRunStatus } from '../chat/task/run-status.ts';
import type { DurableRunStatus } from '../chat/task/task-types.ts';
import { fetchProjectRuns, runDurationMs } from '../events/index.ts';

const JOURNAL_READ_TIMEOUT_MS = 1200;
const MAX_RUNS = 100;

/** What the journal of this computer's backend knows of a run. */
export interface JournalRun {
  status?: DurableRunStatus;
  /** Excludes the time between attempts. */
  elapsedMs?: number;
  isFinished: boolean;
}

export interface Journal {
  runs: Map<string, JournalRun>;
  /** When a run last changed, by the journal's clock; null if there are no runs. */
  updatedAt: number | null;
}

/** Never fails and never takes long: without a backend, sessions open from the cloud. */
export async function readJournal(projectId: string): Promise<Journal> {
  const limit = new AbortController();
  const timer = setTimeout(() => limit.abort(), JOURNAL_READ_TIMEOUT_MS);
  try {
    const { runs } = await fetchProjectRuns(projectId, MAX_RUNS, limit.signal);
    return toJournal(runs ?? []);
  } catch (error) {
    console.warn(
      `[ProjectStore] Local RunJournal unavailable for ${projectId}; using cloud history`,
      error,
    );
    return toJournal([]);
  } finally {
    clearTimeout(timer);
  }
}

function toJournal(records: RunRecord[]): Journal {
  const known = records.filter(({ run_id }) => run_id);
  const times = known.map(({ updated_at }) => updated_at).filter(Number.isFinite);
  return {
    runs: new Map(known.map((record) => [record.run_id, toJournalRun(record)])),
    updatedAt: times.length > 0 ? Math.max(...times) : null,
  };
}

function toJournalRun(record: RunRecord): JournalRun {
  const status = parseJournalRunStatus(record.status);
  const isFinished = status !== undefined && FINISHED_RUN_STATUSES.includes(status);
  const { total_attempt_elapsed_ms: totalAttemptElapsedMs } = record;
  return {
    status,
    isFinished,
    elapsedMs: isFinished
      ? runDurationMs({
          totalAttemptElapsedMs,
          createdAt: record.created_at,
          updatedAt: record.updated_at,
        })
      : totalAttemptElapsedMs,
  };
}
