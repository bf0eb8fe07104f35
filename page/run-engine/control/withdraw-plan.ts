import { cloudDelete } from '#page/foundation/requests/cloud.ts';
import { localDelete } from '#page/foundation/requests/local-backend.ts';
import { at } from '#page/foundation/requests/paths.ts';
import { findPlanMessage } from '../chat/task/plan-confirmation.ts';
import { cancelAutoConfirm } from '../chat/task/task-registries.ts';
import { getProjectStore } from '../projects/project-store.ts';
import { mergeAttachments } from './outgoing-message.ts';
import type { ShownTask } from './stop-work.ts';

/**
 * Drops a plan that waits, and the task with it; the files of its request wait for the next message.
 * Returns the words of the request.
 */
export async function withdrawPlan({ projectId, taskId, chat }: ShownTask): Promise<string | null> {
  const { tasks, updateTask } = chat.getState();
  const task = tasks[taskId];
  const plan = task && findPlanMessage(task);
  if (!task || !plan) return null;
  const request = task.messages
    .slice(0, task.messages.indexOf(plan))
    .findLast(({ role }) => role === 'user');
  if (!request) return null;

  // The plan must not start by itself while the backend forgets it.
  cancelAutoConfirm(taskId);
  updateTask(taskId, { autoConfirmDeadline: null });
  await localDelete(at('/chat/{projectId}', { projectId })).catch((error) =>
    console.error('Failed to delete task from backend:', error),
  );
  void deleteHistory(projectId);

  const { create, removeTask } = chat.getState();
  const files = mergeAttachments(
    request.attaches ?? [],
    chat.getState().tasks[taskId]?.attaches ?? [],
  );
  updateTask(create(), { hasMessages: true, attaches: files });
  removeTask(taskId);
  return request.content;
}

async function deleteHistory(projectId: string): Promise<void> {
  const historyId = getProjectStore().getHistoryId(projectId);
  if (!historyId) {
    console.warn(`No history ID found for project ${projectId} during edit operation`);
    return;
  }
  await cloudDelete(at('/api/v1/chat/history/{historyId}', { historyId })).catch((error) =>
    console.error(
      `Failed to delete chat history (ID: ${historyId}) for project ${projectId}:`,
      error,
    ),
  );
}
