/*
 * Pauses and continues a task by changing its record first and telling the backend afterwards.
 * Both directions share `control`, which gets the new pause from a function, sends the order and
 * puts the former pause back if that fails. A pause holds the total of earlier pauses and, while
 * one lasts, its start.
 */
import { isSameJson } from '#page/foundation/json-value.ts';
import { localGet, localPut } from '#page/foundation/requests/local-backend.ts';
import { at } from '#page/foundation/requests/paths.ts';
import { isLostConnection } from '#page/foundation/requests/repeat-lost-request.ts';
import type { TaskRecord } from '../chat/transcript/task-record.ts';
import { changeTaskRecord, getTaskRecord } from '../chat/transcript/task-records.ts';
import type { ShownTask } from './stop-task.ts';
import { tellAgents } from './tell-agents.ts';

/** The agents wait, and the user may take over. The task shows it at once. */
export function pauseTask(shown: ShownTask): Promise<void> {
  // An existing start overrides the new one: pausing at 500 what has been paused since 100 keeps
  // 100.
  return control(shown, 'pause', (pause, now) => ({ since: now, ...pause }));
}

/** Lets the agents go on. */
export function continueTask(shown: ShownTask): Promise<void> {
  // Leaves out the start, which ends the pause. With a total of 2000, a start at 10000 and now
  // 13000, the new total is 5000; without a start it stays 2000.
  return control(shown, 'resume', ({ total, since }, now) => ({
    total: total + (since === undefined ? 0 : now - since),
  }));
}

type Pause = NonNullable<TaskRecord['pause']>;

async function control(
  { projectId, taskId }: Pick<ShownTask, 'projectId' | 'taskId'>,
  action: 'pause' | 'resume',
  change: (pause: Pause, now: number) => Pause,
): Promise<void> {
  const record = getTaskRecord(taskId);
  if (!record) throw new Error(`There is no task ${taskId} to ${action}`);
  const { pause: before } = record;
  const pause = change(before ?? { total: 0 }, Date.now());
  void changeTaskRecord(taskId, { pause });
  // Somebody else may change it meanwhile.
  const isUnchanged = () => isSameJson(getTaskRecord(taskId)?.pause, pause);
  const path = at('/task/{projectId}/take-control', { projectId });
  // With `keepalive`, the browser may finish the request even if the page is closed.
  const order = () => localPut(path, { action }, undefined, { keepalive: true });
  try {
    await tellAgents({ projectId, taskId }, order, isUnchanged);
  } catch (error) {
    // Only the answers may have been lost.
    const isDone = async () => (await isPaused(projectId)) === (action === 'pause');
    // If the status can't be fetched either, the order counts as failed.
    if (isLostConnection(error) && (await isDone().catch(() => false))) return;
    console.error(`Failed to ${action} task:`, error);
    // A newer change by somebody else is left alone.
    if (isUnchanged()) void changeTaskRecord(taskId, { pause: before });
    throw error;
  }
}

async function isPaused(projectId: string): Promise<boolean> {
  return (await localGet(at('/chat/{projectId}/status', { projectId }))).status === 'paused';
}
