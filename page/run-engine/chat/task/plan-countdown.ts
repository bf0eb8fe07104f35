import type { ChatStore } from '../chat-state.ts';
import { findPlan } from '../transcript/folds/plan.ts';
import { getTaskRecord } from '../transcript/task-records.ts';
import type { ChatTask } from './task-types.ts';

const AUTO_CONFIRM_DELAY_MS = 30_000;

/**
 * By task. An entry stays after its countdown has ended, so that the same plan doesn't get a second
 * one.
 */
const countdowns = new Map<string, { planId: string; timer: ReturnType<typeof setTimeout> }>();

/**
 * Starts a plan by itself when nobody touches it, in the tab whose countdown ends first. Leaves a plan alone
 * that the user is editing by then.
 */
export function armAutoConfirm(
  store: ChatStore,
  taskId: string,
  planId: string,
  startPlan: () => void,
): void {
  cancelAutoConfirm(taskId);
  const savedPlan = getTaskRecord(taskId)?.plan;
  const timer = setTimeout(() => {
    const { tasks, updateTask } = store.getState();
    const task = tasks[taskId];
    if (!task) return;
    updateTask(taskId, { autoConfirmDeadline: null });
    // Another tab's edits are only in the record.
    const { plan, planDraft } = getTaskRecord(taskId) ?? {};
    const isEdited = task.planDirty || planDraft?.id === planId;
    // Saved there since, and counted down anew.
    if (plan !== savedPlan) armAutoConfirm(store, taskId, planId, startPlan);
    else if (isPlanWaiting(task) && !isEdited) startPlan();
  }, AUTO_CONFIRM_DELAY_MS);
  countdowns.set(taskId, { planId, timer });
  const autoConfirmDeadline = Date.now() + AUTO_CONFIRM_DELAY_MS;
  store.getState().updateTask(taskId, { autoConfirmDeadline });
}

export function cancelAutoConfirm(taskId: string): void {
  clearTimeout(countdowns.get(taskId)?.timer);
}

/** Call this when the task leaves the page. */
export function forgetCountdown(taskId: string): void {
  cancelAutoConfirm(taskId);
  countdowns.delete(taskId);
}

export function hasHadCountdown(taskId: string, planId: string): boolean {
  return countdowns.get(taskId)?.planId === planId;
}

/** Whether it has a plan that nobody has started. */
export function isPlanWaiting(task: ChatTask): boolean {
  return task.status !== 'finished' && findPlan(task)?.isConfirm === false;
}
