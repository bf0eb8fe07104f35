import type { CreatedExecution, ExecutionFrame } from '#api/automations.ts';
import { translate } from '#page/foundation/texts/translation.ts';
import { toast } from '#page/kit/components/toaster.tsx';
import { invalidateTriggers, prefetchTriggerConfig, refreshTrigger } from '../trigger-queries.ts';
import { openExecutionSocket } from './execution-socket.ts';
import { triggerNameOf } from './trigger-name.ts';
import { executeTask, executeUnfinished } from './trigger-task-executor.ts';
import { changeTriggerTask, findTriggerTask } from './trigger-task-store.ts';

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
    const { execution_id: executionId, trigger_id: triggerId } = event;
    if (!executionId) return;
    const isNew = !findTriggerTask(executionId);
    // Stored first, because the cloud doesn't repeat an execution that was acknowledged.
    if (isNew) changeTriggerTask(executionId, { triggerId, event });
    socket.send({ type: 'ack', execution_id: executionId });
    void executeTask(event);
    void refreshTrigger(triggerId);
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
