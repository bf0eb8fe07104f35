import { onRunReport, type RunReport } from '#page/run-engine/reports.ts';
import { updateExecutionStatus } from './executions.ts';

const FINAL = ['completed', 'failed', 'cancelled'];

/** Executions whose end the cloud knows. The first report of an end holds. */
const endedExecutionIds = new Set<string>();

/** Keeps the cloud informed of the runs that automations started. Returns a function that stops it. */
export function reportExecutionsToCloud(): () => void {
  return onRunReport('executionChanged', reportExecution);
}

async function reportExecution({
  executionId,
  projectId,
  change,
}: RunReport<'executionChanged'>): Promise<void> {
  if (endedExecutionIds.has(executionId)) return;
  if (FINAL.includes(change.status)) endedExecutionIds.add(executionId);
  try {
    await updateExecutionStatus(executionId, change, { projectId });
  } catch (error) {
    // A later report of the end may still arrive.
    endedExecutionIds.delete(executionId);
    throw error;
  }
}
