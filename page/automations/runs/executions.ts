/*
 * Sends a change of an execution to the cloud and then mirrors it in the user's activity log. The
 * cloud comes first: the log is touched only after the PUT has resolved, so a failed request
 * leaves the log as it was and reaches the caller as a rejection. The status decides the type and
 * message of the entry, and details such as the duration become its metadata.
 */
import type { ExecutionChange } from '#api/automations.ts';
import { cloudPut } from '#page/foundation/requests/cloud.ts';
import { at } from '#page/foundation/requests/paths.ts';
import { ActivityType, getActivityLogStore, type NewActivity } from '../activity-log.ts';

export type ExecutionContext = Pick<NewActivity, 'triggerId' | 'triggerName' | 'projectId'>;

/** Each execution has one entry in the log, which shows its latest status. */
function logExecutionActivity(
  executionId: string,
  type: ActivityType,
  message: string,
  context: ExecutionContext = {},
  metadata?: NewActivity['metadata'],
): void {
  const { triggerId, triggerName, projectId } = context;
  // A missing or empty value adds no key at all, so the entry has no keys that are set to
  // undefined.
  const activity: NewActivity = {
    type,
    message,
    ...(triggerId && { triggerId }),
    ...(triggerName && { triggerName }),
    ...(projectId && { projectId }),
    ...(metadata && { metadata }),
  };
  const { addLog, modifyLog } = getActivityLogStore();
  // The order matters: adding before trying to modify would give each later status an entry of its
  // own.
  if (!modifyLog(executionId, activity)) addLog({ ...activity, executionId });
}

/** Sends an execution's status to the cloud, and shows it in the user's log. */
export async function updateExecutionStatus(
  executionId: string,
  update: Partial<ExecutionChange>,
  context?: ExecutionContext,
) {
  try {
    const path = at('/api/v1/execution/{executionId}', { executionId });
    const answer = await cloudPut(path, update as ExecutionChange);
    // A change without a status, such as one that has only tokens_used, is sent but not logged.
    if (update.status) {
      const [type, message] = describeStatus(executionId, update);
      logExecutionActivity(executionId, type, message, context, detailsOf(update));
    }
    return answer;
  } catch (error) {
    console.error('Failed to update trigger execution:', error);
    throw error;
  }
}

function describeStatus(
  id: string,
  { status, error_message: reason }: Partial<ExecutionChange>,
): [ActivityType, string] {
  switch (status) {
    case 'completed':
      return [ActivityType.ExecutionSuccess, `Execution ${id} completed successfully`];
    case 'failed':
      // With the reason "Timeout" this ends in "failed: Timeout". A missing or empty reason leaves
      // no colon behind.
      return [ActivityType.ExecutionFailed, `Execution ${id} failed${reason ? `: ${reason}` : ''}`];
    case 'running':
      return [ActivityType.TriggerExecuted, `Execution ${id} started running`];
    case 'cancelled':
      return [ActivityType.ExecutionCancelled, `Execution ${id} was cancelled`];
    default:
      return [ActivityType.TriggerExecuted, `Execution ${id} status updated to ${status}`];
  }
}

function detailsOf(update: Partial<ExecutionChange>): Record<string, unknown> {
  // Zero seconds is kept as a real duration, while zero tokens are left out: { duration_seconds:
  // 0, tokens_used: 0 } gives { duration_seconds: 0 }.
  const { error_message, skip_reason, duration_seconds, tokens_used = 0 } = update;
  return {
    ...(error_message && { error_message }),
    ...(skip_reason && { skip_reason }),
    ...(duration_seconds != null && { duration_seconds }),
    ...(tokens_used > 0 && { tokens_used }),
  };
}
