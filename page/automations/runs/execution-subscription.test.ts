/*
 * Follows a failure from the socket frame to the cancelled run. The WebSocket and the cloud's
 * answers are faked, while the subscription, the task store and the reporting are the real ones.
 */
import { expect, onTestFinished, test, vi } from 'vitest';
import { authStore } from '#page/foundation/account/auth-store.ts';
import { toast } from '#page/kit/components/toaster.tsx';
import { memoryStorage } from '#page/testing/memory-storage.ts';
import { settle, startServices } from '#page/testing/services.ts';
import { subscribeToExecutions } from './execution-subscription.ts';
import { reportExecutionsToCloud } from './report-executions.ts';
import { changeTriggerTask, findTriggerTask } from './trigger-task-store.ts';

test('runs that wait are cancelled once their automation has failed too often', async () => {
  vi.stubGlobal('localStorage', memoryStorage());
  vi.stubGlobal('window', new EventTarget());
  // Does nothing until the subscription opens a socket, whose constructor makes it deliver frames
  // there.
  let say = (_frame: object) => {};
  vi.stubGlobal(
    'WebSocket',
    class {
      onmessage = (_: { data: string }) => {};
      constructor() {
        say = (frame) => this.onmessage({ data: JSON.stringify(frame) });
      }
      close() {}
    },
  );
  vi.spyOn(toast, 'error').mockReturnValue('');
  const told = vi.spyOn(toast, 'info').mockReturnValue('');
  // The service answers with this same object, so changing its status below changes what the next
  // request sees.
  const trigger = { id: 5, name: 'Orders', status: 'active' };
  const services = startServices({
    'GET /api/v1/trigger/5': () => trigger,
    'DELETE /projects/p/follow-ups/{requestId}': { request_id: 'scheduled:waiting', content: '' },
    'PUT /api/v1/execution/{executionId}': {},
  });
  authStore.setState({ token: 'a', user_id: 1 });
  reportExecutionsToCloud();
  changeTriggerTask('waiting', { triggerId: 5, projectId: 'p' });
  // Differs from the first task by its chatTaskId, which marks a run that has already begun.
  changeTriggerTask('at work', { triggerId: 5, projectId: 'p', chatTaskId: 't' });
  onTestFinished(subscribeToExecutions('a'));
  await settle();

  const failure = { type: 'execution_updated', trigger_id: 5, execution_id: 'e', status: 'failed' };
  say(failure);
  await settle();
  // One failure alone withdraws nothing, because the automation is still active.
  expect(findTriggerTask('waiting')?.end).toBeUndefined();
  // Plays the cloud switching the automation off before the next failure is reported.
  trigger.status = 'inactive';
  say(failure);
  await settle();
  expect(findTriggerTask('waiting')?.end).toEqual({ status: 'cancelled' });
  // The run that had begun is left to finish, and so only one follow-up was deleted.
  expect(findTriggerTask('at work')?.end).toBeUndefined();
  expect(services.requestsTo('DELETE /projects/p/follow-ups/{requestId}')).toHaveLength(1);
  expect(told.mock.lastCall?.[0]).toBe('Automation deactivated');
});
