/** The states of a task in the cloud's history. One that the user has stopped counts as ongoing. */
export const HISTORY_STATUS_ONGOING = 1;
export const HISTORY_STATUS_COMPLETED = 2;

/** What the final text of a task begins with that the user has stopped. */
export const TASK_STOPPED_SUMMARY = '<summary>Task stopped</summary>';

/** Whether this is the final text, or the summary, of a task that the user has stopped. */
export function isStoppedSummary(text: string | null | undefined): boolean {
  return text?.trim().startsWith(TASK_STOPPED_SUMMARY) ?? false;
}
