/** State of running tasks that isn't in their stores, keyed by task id. */

/** Countdowns to the automatic confirmation of a plan. */
export const autoConfirmTimers = new Map<string, ReturnType<typeof setTimeout>>();

/** The plan as far as it has been written, and the timers that publish it. */
export const planTextBuffers = new Map<string, string>();
export const planTextFlushTimers = new Map<string, ReturnType<typeof setTimeout>>();

/** For measuring the time until the first piece of the plan arrives. */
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

/** Stops the task's timers and drops its state. */
export function forgetTask(taskId: string): void {
  cancelAutoConfirm(taskId);
  forgetPlanText(taskId);
  ttftRecords.delete(taskId);
}
