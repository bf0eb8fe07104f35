import type { CreatedExecution, ExecutionFrame } from '#api/automations.ts';
import { translate } from '#page/foundation/texts/translation.ts';
import { toast } from '#page/kit/components/toaster.tsx';
import { invalidateTriggers, prefetchTriggerConfig, refreshTrigger } from '../trigger-queries.ts';
import { openExecutionSocket } from './execution-socket.ts';
import { triggerNameOf } from './trigger-name.ts';
import { executeTask, executeUnfinished } from './trigger-task-executor.ts';
import { changeTriggerTask, findTriggerTask } from './trigger-task-store.ts';
import { isUnnamed, nameExecution } from './unnamed-executions.ts';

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
