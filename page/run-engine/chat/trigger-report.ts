import type { ExecutionChange } from '#api/cloud.ts';
import { updateExecutionStatus } from '#page/automations/executions.ts';
import type { ChatStore } from './chat-state.ts';

const FINAL = ['completed', 'failed', 'cancelled'];

/** Executions whose end the cloud knows, for the page's life: the first report of it holds. */
const reportedExecutionIds = new Set<string>();

/** Tells the cloud how an automation's run goes; nothing happens for a task of the user's own. */
export async function updateTriggerExecutionStatus(
  store: ChatStore,
  projectId: string | undefined,
  taskId: string,
  status: ExecutionChange['status'],
  errorMessage?: string,
): Promise<void> {
  const task = store.getState().tasks[taskId];
  const executionId = task?.executionId;
  if (!executionId || reportedExecutionIds.has(executionId)) return;
  const isFinal = FINAL.includes(status);
  if (isFinal) reportedExecutionIds.add(executionId);
  try {
    await updateExecutionStatus(
      executionId,
      {
        status,
        // Only an end has a time of its own.
        ...(isFinal && { completed_at: new Date().toISOString() }),
        ...(errorMessage && { error_message: errorMessage }),
        tokens_used: task.tokens,
      },
      { projectId: projectId || undefined },
    );
    console.log(
      '[updateTriggerExecutionStatus] Execution status updated:',
      executionId,
      '->',
      status,
    );
  } catch (error) {
    console.warn(
      `[updateTriggerExecutionStatus] Failed to update execution status to ${status}:`,
      error,
    );
    reportedExecutionIds.delete(executionId);
  }
}
