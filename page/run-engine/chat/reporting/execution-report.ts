/*
 * Reports a change of an automation's execution through the run reports. The token count is read
 * from the task's transcript when the report is made, and every status except 'running' also gets
 * a completion time.
 */
import type { ExecutionChange } from '#api/automations.ts';
import { reportRun } from '../../reports.ts';
import type { RecordedTask } from '../task/recorded-tasks.ts';

/** Does nothing for a task that the user started. */
export async function reportExecutionStatus(
  { taskId, projectId, transcript: { task } }: RecordedTask,
  status: 'running' | 'completed' | 'failed' | 'cancelled',
  errorMessage?: string,
): Promise<void> {
  const { executionId, tokens } = task;
  if (!executionId) return;
  const change: ExecutionChange = {
    status,
    ...(status !== 'running' && { completed_at: new Date().toISOString() }),
    ...(errorMessage && { error_message: errorMessage }),
    tokens_used: tokens,
  };
  await reportRun('executionChanged', { executionId, projectId, taskId, change });
}
