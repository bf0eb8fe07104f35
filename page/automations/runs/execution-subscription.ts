import type { CreatedExecution, ExecutionFrame } from '#api/automations.ts';
import { translate } from '#page/foundation/texts/translation.ts';
import { toast } from '#page/kit/components/toaster.tsx';
import {
  findListedTrigger,
  invalidateTriggers,
  prefetchTriggerConfig,
  refreshTrigger,
} from '../trigger-queries.ts';
import { fetchTrigger } from '../triggers-api.ts';
import { openExecutionSocket } from './execution-socket.ts';
import { triggerNameOf } from './trigger-name.ts';
import { executeTask, executeUnfinished } from './trigger-task-executor.ts';
import { changeTriggerTask, findTriggerTask } from './trigger-task-store.ts';
import { isUnnamed, nameExecution } from './unnamed-executions.ts';
import { withdrawRunsOf } from './withdraw-run.ts';

/** Runs the tasks that the user's automations start. Returns a function that stops it. */
export function subscribeToExecutions(token: string): () => void {
  const socket = openExecutionSocket(token, take);
  executeUnfinished();

  function take(frame: ExecutionFrame): void {
    switch (frame.type) {
      case 'execution_created':
        takeExecution(frame);
        break;
      case 'execution_updated':
        if (frame.status === 'failed') void stopIfSwitchedOff(frame.trigger_id);
        void refreshTrigger(frame.trigger_id);
        void showEnd(frame);
        break;
      case 'trigger_activated':
        void invalidateTriggers();
        void prefetchTriggerConfig(frame.trigger_type);
        toast.success(translate('triggers.automation-verified', { id: frame.trigger_id }));
    }
  }

  function takeExecution({ type, ...event }: { type: string } & CreatedExecution): void {
    if (event.execution_id) accept(event);
    else void nameExecution(event.trigger_id, (execution_id) => accept({ ...event, execution_id }));
  }

  function accept(event: CreatedExecution): void {
    const { execution_id: executionId, trigger_id: triggerId } = event;
    void refreshTrigger(triggerId);
    // The cloud never repeats an execution that was acknowledged. It lists the others as missed.
    if (!findTriggerTask(executionId) && !changeTriggerTask(executionId, { triggerId, event })) {
      console.error('[ExecutionSubscription] No room to keep the execution', executionId);
      return;
    }
    if (!isUnnamed(executionId)) socket.send({ type: 'ack', execution_id: executionId });
    void executeTask(event);
  }

  return socket.stop;
}

/** The cloud switches an automation off that has failed too often. What waits would fail as well. */
async function stopIfSwitchedOff(triggerId: number): Promise<void> {
  // The user has done it themselves.
  if (findListedTrigger(triggerId)?.status === 'inactive') return;
  const trigger = await fetchTrigger(triggerId).catch(() => null);
  if (trigger?.status !== 'inactive') return;
  await withdrawRunsOf(triggerId);
  // Last, so that it stands in front of the notices of the failures.
  toast.info(translate('triggers.deactivated'), {
    id: `deactivated:${triggerId}`,
    description: trigger.name,
  });
}

async function showEnd({
  trigger_id: triggerId,
  status,
}: Extract<ExecutionFrame, { type: 'execution_updated' }>): Promise<void> {
  if (status !== 'completed' && status !== 'failed') return;
  const name = await triggerNameOf(triggerId);
  if (status === 'completed') {
    toast.success(translate('triggers.execution-completed-toast', { name }));
  } else toast.error(translate('triggers.execution-failed-toast', { name }));
}
