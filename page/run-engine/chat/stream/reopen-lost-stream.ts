import type { RunStatus } from '#api/run-stream.ts';
import { isLostConnection } from '#page/foundation/requests/repeat-lost-request.ts';
import { fetchProjectRuns, runEventIngressRegistry } from '../../events/index.ts';
import { findPlan } from '../transcript/folds/plan.ts';
import { type RunStream, taskOf } from './run-stream.ts';

/** A task that hasn't started after this time is given up, because the user has no way to stop it. */
const GIVE_UP_AFTER_MS = 60_000;
const RETRY_MS = 1000;

const WAITING_TO_GO_ON: readonly RunStatus[] = ['interrupted', 'pending'];

/**
 * Opens the stream again whenever it is lost, until the backend has ended it, or the rest can be read from
 * the run's journal. Returns false if the backend has neither begun the run nor said why.
 */
export async function keepOpen(
  run: RunStream,
  connect: (onOpen: () => void) => Promise<void>,
): Promise<boolean> {
  const { signal } = run.entry.controller;
  let lostSince: number | undefined;
  while (!signal.aborted) {
    try {
      // If a run that has already begun were requested again, it might start twice or be refused.
      if (!lostSince || !(await hasBegun(run))) {
        await connect(() => {
          lostSince = undefined;
        });
        if (signal.aborted || isOver(run)) return true;
        if (!(await hasBegun(run))) return false;
      }
      followJournal(run);
      return true;
    } catch (error) {
      if (signal.aborted || isOver(run)) return true;
      if (!isLostConnection(error)) throw error;
      lostSince ??= Date.now();
      const isHopeless = Date.now() - lostSince > GIVE_UP_AFTER_MS;
      if (isHopeless && isWaitingForSteps(run)) throw error;
      console.warn(`The stream of task ${run.taskId} was lost:`, error);
    }
    await new Promise((resolve) => setTimeout(resolve, RETRY_MS));
  }
  return true;
}

/**
 * Fails only while the backend is unreachable. If it has no list of runs, the run is simply requested again.
 */
async function hasBegun(given: RunStream): Promise<boolean> {
  const { projectId, taskId } = given;
  const { runs } = await fetchProjectRuns(projectId).catch((error) => {
    if (isLostConnection(error)) throw error;
    return { runs: [] };
  });
  const run = Array.isArray(runs) ? runs.find(({ run_id }) => run_id === taskId) : undefined;
  // A resumed run was in the list all along, and continues only once its stream has been requested.
  return run !== undefined && !(isResuming(given) && WAITING_TO_GO_ON.includes(run.status));
}

/** Whether nothing is left to wait for. A removed task must not be requested again either. */
function isOver(run: RunStream): boolean {
  const task = taskOf(run);
  return !task || (task.status === 'finished' && !isResuming(run));
}

/**
 * Whether an interrupted task has been resumed, but not begun again. Until then, it may still look
 * as if it were over.
 */
function isResuming({ taskId, resumedTaskId, entry }: RunStream): boolean {
  return taskId === resumedTaskId && !entry.isOpen;
}

function followJournal(run: RunStream): void {
  run.onAdmitted?.();
  runEventIngressRegistry.ensureLocal(run.projectId, run.taskId, { reconnect: true });
}

/** The user can't stop a task that is neither running nor waiting for them. */
function isWaitingForSteps(run: RunStream): boolean {
  const task = taskOf(run);
  return task?.status === 'pending' && !task.hasWaitConfirm && !findPlan(task);
}
