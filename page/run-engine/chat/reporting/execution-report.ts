import type { ExecutionChange } from '#api/cloud.ts';
import { reportRun } from '../../reports.ts';
import type { ChatStore } from '../chat-state.ts';

/** Does nothing for a task that the user started. Never fails: the run goes on all the same. */
export async function reportExecutionStatus(
  store: ChatStore,
  projectId: string | undefined,
  taskId: string,
  status: 'running' | 'completed' | 'failed' | 'cancelled',
  errorMessage?: string,
): Promise<void> {
  const task = store.getState().tasks[taskId];
  if (!task?.executionId) return;
  const change: ExecutionChange = {
    status,
    ...(status !== 'running' && { completed_at: new Date().toISOString() }),
    ...(errorMessage && { error_message: errorMessage }),
    tokens_used: task.tokens,
  };
  try {
    await reportRun('executionChanged', {
      executionId: task.executionId,
      projectId: projectId || undefined,
      change,
    });
  } catch (error) {
    console.warn(`Failed to report that an automation's run is ${status}:`, error);
  }
}
