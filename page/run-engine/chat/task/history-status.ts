/** How runs end in the cloud's history. */

export const HISTORY_STATUS_COMPLETED = 2;

/** The final text of a stopped task starts with this. */
export const TASK_STOPPED_SUMMARY = '<summary>Task stopped</summary>';
