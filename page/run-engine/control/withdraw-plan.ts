import { localDelete } from '#page/foundation/requests/local-backend.ts';
import { at } from '#page/foundation/requests/paths.ts';
import { deleteUnstartedTask } from '../chat/reporting/run-history.ts';
import { cancelAutoConfirm } from '../chat/task/plan-countdown.ts';
import type { ChatMessage } from '../chat/task/task-types.ts';
import { findPlan } from '../chat/transcript/folds/plan.ts';
import { changeTaskRecord } from '../chat/transcript/task-records.ts';
import { inTurn, sendingTo } from '../in-turn.ts';
import type { ShownTask } from './stop-task.ts';

/** Drops a plan that waits, and the task with it. Returns the user's request. */
export async function withdrawPlan({
  projectId,
  taskId,
  chat,
}: ShownTask): Promise<ChatMessage | null> {
  const { tasks, updateTask } = chat.getState();
  const task = tasks[taskId];
  const plan = task && findPlan(task);
  if (!task || !plan) return null;
  const request = task.messages
    .slice(0, task.messages.indexOf(plan))
    .findLast(({ role }) => role === 'user');
  if (!request) return null;

  // The plan must not start by itself while the backend forgets it.
  cancelAutoConfirm(taskId);
  updateTask(taskId, { autoConfirmDeadline: null });
  // No tab sends what waits behind the plan before it knows that the plan was withdrawn.
  await inTurn(sendingTo(projectId), async () => {
    await localDelete(at('/chat/{projectId}', { projectId })).catch((error) =>
      console.error('Failed to delete task from backend:', error),
    );
    void changeTaskRecord(taskId, { isWithdrawn: true });
    deleteUnstartedTask(taskId);
  });

  const { create, removeTask } = chat.getState();
  updateTask(create(), { hasMessages: true });
  removeTask(taskId);
  return request;
}
