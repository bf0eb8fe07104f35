/** What runs remember beside their stores, by the id of the task. */

/** Countdowns to the confirmation of a plan. */
export const autoConfirmTimers = new Map<string, ReturnType<typeof setTimeout>>();

/** The plan as far as it was written, and when observers get it. */
export const planTextBuffers = new Map<string, string>();
export const planTextFlushTimers = new Map<string, ReturnType<typeof setTimeout>>();

/** Since when the first piece of the plan is awaited. */
export const ttftRecords = new Map<string, { confirmedAt: number; firstTokenLogged: boolean }>();

export function cancelAutoConfirm(taskId: string): void {
  clearTimeout(autoConfirmTimers.get(taskId));
  autoConfirmTimers.delete(taskId);
}

export function forgetPlanText(taskId: string): void {
  clearTimeout(planTextFlushTimers.get(taskId));
  planTextFlushTimers.delete(taskId);
  planTextBuffers.delete(taskId);
}

/** Nothing of the task goes on by itself. */
export function forgetTask(taskId: string): void {
  cancelAutoConfirm(taskId);
  forgetPlanText(taskId);
  ttftRecords.delete(taskId);
}
