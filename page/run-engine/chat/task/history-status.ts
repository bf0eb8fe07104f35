/** The states of a task in the cloud's history. One that the user has stopped counts as ongoing. */
export const HISTORY_STATUS_ONGOING = 1;
export const HISTORY_STATUS_COMPLETED = 2;

/** Whether this is the final text, or the summary, of a task that the user has stopped. */
export function isStoppedSummary(text: string | null | undefined): boolean {
  return text?.trim().startsWith('<summary>Task stopped</summary>') ?? false;
}
