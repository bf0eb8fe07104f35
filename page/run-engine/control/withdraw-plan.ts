import { inTurn } from '#page/foundation/in-turn.ts';
import { localDelete } from '#page/foundation/requests/local-backend.ts';
import { at } from '#page/foundation/requests/paths.ts';
import { deleteUnstartedTask } from '../chat/reporting/run-history.ts';
import type { ChatMessage } from '../chat/task/task-types.ts';
import { findPlan } from '../chat/transcript/folds/plan.ts';
import { changeTaskRecord } from '../chat/transcript/task-records.ts';
import { sendingTo } from './outgoing-message.ts';
import type { ShownTask } from './stop-task.ts';

/** Drops a plan that waits, and the task with it. Returns the user's request. */
export function withdrawPlan({ projectId, taskId, chat }: ShownTask): ChatMessage | null {
  const { tasks, create, updateTask, removeTask } = chat.getState();
  const task = tasks[taskId];
  const plan = task && findPlan(task);
  if (!task || !plan) return null;
  const request = task.messages
    .slice(0, task.messages.indexOf(plan))
    .findLast(({ role }) => role === 'user');
  if (!request) return null;

  // The session's next message, of whichever tab, waits until the backend has forgotten the plan.
  void inTurn(sendingTo(projectId), () =>
    localDelete(at('/chat/{projectId}', { projectId })).catch((error) =>
      console.error('Failed to delete task from backend:', error),
    ),
  );
  // A page that is reloaded before the answer must know it too.
  void changeTaskRecord(taskId, { isWithdrawn: true });
  deleteUnstartedTask(taskId);

  updateTask(create(), { hasMessages: true });
  removeTask(taskId);
  return request;
}
