let sentTaskId: string | undefined;

/** Remembers the task that the user sends, which the chat scrolls to. Others may begin by themselves. */
export function noteSentTask(taskId: string | undefined): void {
  sentTaskId = taskId;
}

export function isSentTask(taskId: string | undefined): boolean {
  return taskId !== undefined && taskId === sentTaskId;
}
