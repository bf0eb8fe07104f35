/*
 * Connects the chat's buttons with the run engine's control functions and turns their rejections
 * into toasts, so that callers needn't catch them. Where a request goes back to the user, as after
 * a withdrawn plan or when a model has to be chosen, it is put into the session's draft. Nothing
 * is remembered here between calls: tasks are found through the `ShownTask` or by their id.
 */
import { getAuthStore } from '#page/foundation/account/auth-store.ts';
import { reasonOf } from '#page/foundation/requests/service-response.ts';
import { openSettingsSection } from '#page/foundation/settings-request.ts';
import { translate } from '#page/foundation/texts/translation.ts';
import { toast } from '#page/kit/components/toaster.tsx';
import {
  type ApprovalScope,
  type ChatMessage,
  getTaskRecord,
} from '#page/run-engine/chat/index.ts';
import {
  continueTask,
  decideApproval,
  pauseTask,
  removeQueuedMessage,
  type ShownTask,
  sendQueuedNow,
  stopTask,
  withdrawPlan,
} from '#page/run-engine/control/index.ts';
import { getProjectStore } from '#page/run-engine/projects/index.ts';
import {
  changeDraft,
  countAsMessage,
  getDraft,
  isWritten,
  putDraftBack,
} from '../drafts/session-drafts.ts';
import { showError } from '../show-error.ts';

/** The chat's controls. Each acts on the run and reports the result to the user. */

export async function stop(task: ShownTask): Promise<void> {
  const { tasks, endTask } = task.chat.getState();
  // Comes before the branch, so stopping a playback counts too.
  countAsMessage(task.projectId);
  // A playback needs no backend, and no words.
  if (tasks[task.taskId]?.type) return endTask(task.taskId);
  try {
    await stopTask(task);
    toast.success(translate('chat.task-stopped-successfully'));
  } catch (error) {
    console.error('[STOP-BUTTON] ❌ Failed to stop task:', error);
    // A warning and not an error, and the rejection ends here.
    toast.warning(translate('chat.task-stopped-backend-notification-failed'), {
      duration: 5000,
    });
  }
}

/** Returns whether it worked. */
export async function pauseOrResume(task: ShownTask, action: 'pause' | 'resume'): Promise<boolean> {
  try {
    await (action === 'pause' ? pauseTask : continueTask)(task);
    return true;
  } catch {
    // The error itself is dropped: the toast has fixed words, and the caller learns of the failure
    // from `false`.
    toast.error(translate(`chat.${action}-task-failed`));
    return false;
  }
}

/** Drops a plan and returns its request to the composer. */
export function editRequest(task: ShownTask): void {
  const request = withdrawPlan(task);
  // No plan was withdrawn, so whatever stands in the composer is left alone.
  if (!request) return;
  const { content: text, attaches: files = [] } = request;
  putDraftBack(task.projectId, { text, files, reviewHandoffIds: [] });
}

/** Leads to where a model is set up. What the last task was about waits in the composer, to be sent again. */
export function chooseModel(taskId: string): void {
  const { projectId = '', question: text = '', attaches: files = [] } = getTaskRecord(taskId) ?? {};
  const chat = getProjectStore().getActiveChatStore(projectId)?.getState();
  // Fills the draft only while this task is still the active one and the user has written nothing,
  // so that no words of theirs are overwritten. The settings open in either case.
  if (chat?.activeTaskId === taskId && !isWritten(getDraft(projectId))) {
    changeDraft(projectId, { text, files });
  }
  openSettingsSection('models');
}

export async function decide(
  { taskId }: ShownTask,
  ask: ChatMessage,
  decision: 'approved' | 'rejected',
  scope: ApprovalScope,
): Promise<void> {
  // A missing `user_id` becomes an empty string, where `String` alone would give the word
  // "undefined" or "null".
  const actorId = String(getAuthStore().user_id ?? '');
  try {
    await decideApproval(taskId, ask, { decision, scope }, actorId);
  } catch (error) {
    showError(error, translate('chat.control-decision-failed'));
  }
}

export async function sendNow(projectId: string, messageId: string): Promise<void> {
  try {
    const isStopping = await sendQueuedNow(projectId, messageId);
    // Speaks up only when a running task has to stop first; otherwise success brings no toast.
    if (isStopping) toast.success(translate('chat.stopping-current-task-queued-next'));
  } catch (error) {
    showError(error, translate('chat.send-queued-message-now-failed'));
  }
}

export async function removeFromQueue(projectId: string, messageId: string): Promise<void> {
  try {
    await removeQueuedMessage(projectId, messageId);
  } catch (error) {
    // With an empty fallback the description holds a reason only if the error gave one; the title
    // tells of the failure regardless.
    const description = reasonOf(error, '');
    toast.error(translate('chat.cancel-task-failed'), { description });
  }
}
