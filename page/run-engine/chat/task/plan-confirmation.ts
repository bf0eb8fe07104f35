import { inTurn } from '#page/foundation/in-turn.ts';
import { localPost, localPut } from '#page/foundation/requests/local-backend.ts';
import { at } from '#page/foundation/requests/paths.ts';
import { reasonOf } from '#page/foundation/requests/service-response.ts';
import { translate } from '#page/foundation/texts/translation.ts';
import type { ChatStore } from '../chat-state.ts';
import { getNotices } from '../neighbours.ts';
import { findPlan } from '../transcript/folds/plan.ts';
import { changeTaskRecord, readTaskRecord } from '../transcript/task-records.ts';
import {
  armAutoConfirm,
  cancelAutoConfirm,
  hasHadCountdown,
  isPlanWaiting,
} from './plan-countdown.ts';
import { findRecorded, onTaskShown } from './recorded-tasks.ts';
import type { Subtask } from './task-types.ts';

/** Starts the plan as it stands, once for all tabs. */
export async function handleConfirmTask(
  store: ChatStore,
  projectId: string,
  taskId: string,
): Promise<void> {
  const task = store.getState().tasks[taskId];
  const plan = task && findPlan(task);
  if (plan?.isConfirm !== false || task?.status === 'finished') return;
  cancelAutoConfirm(taskId);
  const { id } = plan;
  const subtasks = task?.taskInfo ?? [];
  store.getState().updateTask(taskId, { planDirty: false, autoConfirmDeadline: null });
  await changeTaskRecord(taskId, {
    plan: { id, subtasks, startedAt: Date.now() },
    planDraft: undefined,
  });
  await sendStart(projectId, taskId);
}

/** Also for a start that a reload kept from reaching the backend. */
export function sendStart(projectId: string, taskId: string): Promise<void> {
  return inTurn(`quelix:start:${taskId}`, async () => {
    const plan = (await readTaskRecord(taskId))?.plan;
    if (!plan?.startedAt || plan.isSent) return;
    try {
      await sendPlan(projectId, plan.subtasks);
      await localPost(at('/task/{projectId}/start', { projectId }), {});
      await changeTaskRecord(taskId, { plan: { ...plan, isSent: true } });
    } catch (error) {
      console.error('Failed to confirm and start task:', error);
      void changeTaskRecord(taskId, { plan: { id: plan.id, subtasks: plan.subtasks } });
      getNotices().error(translate('layout.failed-to-start-task'));
    }
  });
}

/** Keeps unsaved edits for after a reload. */
export function keepPlanDraft(store: ChatStore, taskId: string): void {
  const task = store.getState().tasks[taskId];
  const plan = task && findPlan(task);
  if (!plan || !task.planDirty) return;
  void changeTaskRecord(taskId, { planDraft: { id: plan.id, subtasks: task.taskInfo } });
}

/** Saves the user's changes to the plan, and restarts its countdown. */
export async function savePlan(store: ChatStore, taskId: string): Promise<void> {
  const task = store.getState().tasks[taskId];
  const recorded = findRecorded(taskId);
  const plan = task && findPlan(task);
  if (!recorded || !plan) return;
  const { taskInfo: subtasks } = task;
  try {
    await sendPlan(recorded.projectId, subtasks);
  } catch (error) {
    console.error('Failed to persist subtask edits:', error);
    getNotices().error(reasonOf(error, translate('setting.save-failed')));
    return;
  }
  // The user may have gone on editing meanwhile.
  const now = store.getState().tasks[taskId];
  if (now?.taskInfo !== subtasks) return;
  void changeTaskRecord(taskId, { plan: { id: plan.id, subtasks }, planDraft: undefined });
  store.getState().updateTask(taskId, { planDirty: false });
  if (isPlanWaiting(now)) countDown(store, taskId, recorded.projectId, plan.id);
}

async function sendPlan(projectId: string, subtasks: Subtask[]): Promise<void> {
  // Without the editor's blank line.
  const task = subtasks.filter(({ content }) => content !== '');
  await localPut(at('/task/{projectId}', { projectId }), { task });
}

/** Each plan that appears gets a countdown. One that couldn't be started waits for the user. */
onTaskShown(({ chat, taskId, projectId }) => {
  const task = chat.getState().tasks[taskId];
  if (!task) return;
  const plan = findPlan(task);
  if (!isPlanWaiting(task)) {
    cancelAutoConfirm(taskId);
    chat.getState().updateTask(taskId, { autoConfirmDeadline: null });
  } else if (plan && !hasHadCountdown(taskId, plan.id)) {
    countDown(chat, taskId, projectId, plan.id);
  }
});

function countDown(store: ChatStore, taskId: string, projectId: string, planId: string): void {
  armAutoConfirm(store, taskId, planId, () => void handleConfirmTask(store, projectId, taskId));
}
