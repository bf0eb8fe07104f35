/*
 * Stops, pauses or resumes the shown task, and takes a plan back so that its request can be
 * edited. Stopping and editing go on in the page even when the backend can't be reached, while a
 * failed pause or resume only shows a toast. Text returns to the composer through the draft, files
 * through the task's `attaches`, so `editPlan` has to fill both.
 */
import { cloudDelete } from '#page/foundation/requests/cloud.ts';
import { localDelete, localPost } from '#page/foundation/requests/local-backend.ts';
import { at } from '#page/foundation/requests/paths.ts';
import { translate } from '#page/foundation/texts/translation.ts';
import { toast } from '#page/kit/components/toaster.tsx';
import type { ChatStore } from '#page/run-engine/chat/chat-state.ts';
import { findPlanMessage } from '#page/run-engine/chat/task/plan-confirmation.ts';
import { cancelAutoConfirm } from '#page/run-engine/chat/task/task-registries.ts';
import { getProjectStore } from '#page/run-engine/projects/project-store.ts';
import { takeControl } from '../../agents/take-control.ts';
import { mergeAttachments } from '../composer/index.ts';
import { putDraftBack } from './composer-drafts.ts';

/** A task of the session that the user looks at. */
export interface ShownTask {
  projectId: string;
  taskId: string;
  chat: ChatStore;
}

const WITH_CLOSE_BUTTON = { closeButton: true };

export async function stopTask({ projectId, taskId, chat }: ShownTask): Promise<void> {
  const { setIsPending, stopTask: stopLocally } = chat.getState();
  try {
    // The request names the project alone; `taskId` serves only the page's store.
    const path = at('/chat/{projectId}/skip-task', { projectId });
    await localPost(path, { project_id: projectId });
    setIsPending(taskId, false);
    toast.success(translate('chat.task-stopped-successfully'), WITH_CLOSE_BUTTON);
  } catch (error) {
    console.error('[STOP-BUTTON] ❌ Failed to stop task:', error);
    // The backend didn't hear of it, so the task is ended in the store instead. The pending flag
    // is cleared on both paths, or the task would go on looking busy.
    stopLocally(taskId);
    setIsPending(taskId, false);
    toast.warning(translate('chat.task-stopped-backend-notification-failed'), {
      ...WITH_CLOSE_BUTTON,
      duration: 5000,
    });
  }
}

export async function pauseOrResume(
  { projectId, taskId, chat: chatStore }: ShownTask,
  action: 'pause' | 'resume',
): Promise<void> {
  // A falsy result is the only failure handled here.
  if (await takeControl({ chatStore, action, projectId, taskId })) return;
  const defaultValue = `Failed to ${action} the task.`;
  toast.error(translate(`chat.${action}-task-failed`, { defaultValue }));
}

/** Gives the request behind a plan back to the composer, and drops the plan. */
export async function editPlan({ projectId, taskId, chat }: ShownTask): Promise<void> {
  const { tasks, updateTask } = chat.getState();
  const task = tasks[taskId];
  const plan = task && findPlanMessage(task);
  if (!task || !plan) return;
  // Only what precedes the plan counts: with messages user A, agent, user B, plan, user C, the
  // request is B. Without one nothing has been changed yet, and the plan stays.
  const request = task.messages
    .slice(0, task.messages.indexOf(plan))
    .findLast(({ role }) => role === 'user');
  if (!request) return;

  // The plan must not start by itself while the backend forgets it.
  cancelAutoConfirm(taskId);
  updateTask(taskId, { autoConfirmDeadline: null });
  // A failure is only logged, and the plan is still withdrawn from the page.
  await localDelete(at('/chat/{projectId}', { projectId })).catch((error) =>
    console.error('Failed to delete task from backend:', error),
  );
  // Not awaited, so a slow cloud doesn't hold up the composer; `deleteHistory` catches the failure
  // of its own request.
  void deleteHistory(projectId);

  const { create, removeTask } = chat.getState();
  // The state is read anew, because files may have been added during the wait and `task` from
  // above wouldn't show them. This must also happen before `removeTask` drops the task that holds
  // them.
  const files = mergeAttachments(
    request.attaches ?? [],
    chat.getState().tasks[taskId]?.attaches ?? [],
  );
  updateTask(create(), { hasMessages: true, attaches: files });
  removeTask(taskId);
  putDraftBack(projectId, { text: request.content, reviewHandoffIds: [] });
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
