import { onRunReport, type RunReport } from '#page/run-engine/reports.ts';
import { updateExecutionStatus } from './executions.ts';

const FINAL = ['completed', 'failed', 'cancelled'];

/** Executions whose end the cloud knows. The first report of an end holds. */
const endedExecutionIds = new Set<string>();

/** Keeps the cloud informed of the runs that automations started. Returns a function that stops it. */
export function reportExecutionsToCloud(): () => void {
  return onRunReport('executionChanged', reportExecution);
}

async function reportExecution(report: RunReport<'executionChanged'>): Promise<void> {
  const { executionId, projectId, status, errorMessage, tokens } = report;
  if (endedExecutionIds.has(executionId)) return;
  const isFinal = FINAL.includes(status);
  if (isFinal) endedExecutionIds.add(executionId);
  try {
    await updateExecutionStatus(
      executionId,
      {
        status,
        ...(isFinal && { completed_at: new Date().toISOString() }),
        ...(errorMessage && { error_message: errorMessage }),
        tokens_used: tokens,
      },
      { projectId: projectId || undefined },
    );
    console.log('Execution status updated:', executionId, '->', status);
  } catch (error) {
    console.warn(`Failed to update execution status to ${status}:`, error);
    // A later report of the end may still arrive.
    endedExecutionIds.delete(executionId);
  }
}
