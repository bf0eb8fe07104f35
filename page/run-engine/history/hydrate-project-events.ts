/*
 * Loads a project's runs and their events and puts them into its event store as one replacement.
 * The store hands out a token first, then the list of runs is fetched and checked, the runs are
 * replayed one after another within a shared budget, and the finished snapshot is committed with
 * the token. Whatever goes wrong on the way, nothing is committed and the token is given back.
 */
import type { RunList, RunRecord } from '#api/backend.ts';
import { getProjectEventStore, type ProjectEventStore } from '../events/project-event-store.ts';
import { toIsoTime } from '../events/run-event.ts';
import { fetchProjectRuns, MAX_LISTED_RUNS, TASKS_AT_ONCE } from '../events/run-list.ts';
import type { ProjectRunSnapshot, SnapshotRunRecord } from '../events/run-view.ts';
import { HydrationError } from './hydration-error.ts';
import { findRunFault } from './journal-checks.ts';
import { ReplayBudget, replayRun } from './replay-run.ts';

const RUN_LIST_TIMEOUT_MS = 30_000;

/**
 * Replaces the contents of a project's event store with its history from the local journal. Unless all of it is
 * wanted, the events of older runs are left out.
 */
export async function hydrateProjectEvents(
  projectId: string,
  signal: AbortSignal,
  store: ProjectEventStore = getProjectEventStore(projectId),
  isAllWanted = true,
): Promise<void> {
  signal.throwIfAborted();
  // Has to come before the first request: it claims the store, so a second load fails at once
  // instead of competing with this one.
  const token = store.beginSnapshotReplacement();
  if (!token) {
    throw new HydrationError(
      'replacement_busy',
      'A Project snapshot rebuild is already in progress',
    );
  }
  // An abort gives the token up at once, without waiting for the running request to end.
  const cancel = () => store.cancelSnapshotReplacement(token);
  signal.addEventListener('abort', cancel, { once: true });
  try {
    const snapshot = await readHistory(
      projectId,
      signal,
      isAllWanted ? MAX_LISTED_RUNS : TASKS_AT_ONCE,
    );
    const isCommitted = await store.commitSnapshotReplacement(token, snapshot);
    // An abort during the commit has cancelled the token too. Checking the signal first reports
    // that as an abort and not as an invalidated replacement.
    signal.throwIfAborted();
    if (!isCommitted) {
      throw new HydrationError(
        'replacement_invalidated',
        'Live delivery exceeded the bounded rebuild buffer; retry with a fresh snapshot',
      );
    }
  } finally {
    signal.removeEventListener('abort', cancel);
    // Without this, a failed load would keep its token and block later ones.
    cancel();
  }
}

async function readHistory(
  projectId: string,
  signal: AbortSignal,
  maxRuns: number,
): Promise<ProjectRunSnapshot> {
  // The time limit covers only the list. The replays below get the caller's signal alone, since a
  // long history may take longer.
  const deadline = AbortSignal.any([signal, AbortSignal.timeout(RUN_LIST_TIMEOUT_MS)]);
  const list = await fetchProjectRuns(projectId, deadline);
  const listed = checkRunList(list, projectId);
  const budget = new ReplayBudget();
  // A list of exactly `maxRuns` counts as cut too, because nothing here shows whether more runs
  // exist.
  budget.isTruncated = list.has_more === true || listed.length >= maxRuns;

  const runs: SnapshotRunRecord[] = [];
  // Runs early in the list use the budget first. A run beyond `maxRuns` causes no request, and its
  // listed version stands in for its last sequence: version 7 makes 8 the next one expected.
  for (const [index, run] of listed.entries()) {
    const lastSequence =
      index < maxRuns ? await replayRun(run, projectId, budget, signal) : run.version;
    runs.push({
      run_id: run.run_id,
      status: run.status,
      expected_next_run_sequence: lastSequence + 1,
      updated_at: toIsoTime(run.updated_at),
      run_version: run.version,
      origin: run.origin ?? null,
      resume_blocked_reason: run.resume_blocked_reason ?? null,
    });
  }
  return {
    project_id: projectId,
    current_cursor: 0,
    runs,
    recent_events: budget.inOrder(),
    events_truncated: budget.isTruncated,
  };
}

function checkRunList(list: RunList, projectId: string): RunRecord[] {
  const { project_id, runs, cloud_restore_pending } = list;
  // Comes before the other checks, because this empty list is valid but would pass for a project
  // without history. If runs are listed, the flag is ignored.
  if (cloud_restore_pending === true && Array.isArray(runs) && runs.length === 0) {
    throw new HydrationError(
      'cloud_restore_pending',
      'Cloud Project history is still restoring to the local replica',
    );
  }
  const fail = (reason: string) =>
    new HydrationError('invalid_response', `Project Run listing ${reason}`);
  // An answer that names no project is accepted.
  if (project_id !== undefined && project_id !== projectId)
    throw fail('returned a different Project');
  if (!Array.isArray(runs)) throw fail('did not return a runs array');
  if (runs.length > MAX_LISTED_RUNS) throw fail('exceeded the requested bound');
  for (const run of runs) {
    const fault = findRunFault(run);
    if (fault) throw fail(`contained an invalid ${fault}`);
  }
  // The ids a, b, a make a set of two, fewer than the three runs.
  if (new Set(runs.map(({ run_id }) => run_id)).size < runs.length) {
    throw fail('contained a duplicate Run id');
  }
  return runs;
}
