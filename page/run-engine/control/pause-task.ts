import { localPut } from '#page/foundation/requests/local-backend.ts';
import { at } from '#page/foundation/requests/paths.ts';
import type { TaskRecord } from '../chat/transcript/task-record.ts';
import { changeTaskRecord, getTaskRecord } from '../chat/transcript/task-records.ts';
import type { ShownTask } from './stop-task.ts';

/** The agents wait, and the user may take over. The task shows it at once. */
export function pauseTask(shown: ShownTask): Promise<void> {
  return control(shown, 'pause', (pause, now) => ({ since: now, ...pause }));
}

/** Lets the agents go on. */
export function continueTask(shown: ShownTask): Promise<void> {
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
  try {
    await localPut(at('/task/{projectId}/take-control', { projectId }), { action });
  } catch (error) {
    console.error(`Failed to ${action} task:`, error);
    // Unless somebody else has changed it meanwhile.
    if (getTaskRecord(taskId)?.pause === pause) void changeTaskRecord(taskId, { pause: before });
    throw error;
  }
}
