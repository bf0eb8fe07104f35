/*
 * Checks which reports reach the cloud when the runs of automations end, by changing the stored
 * tasks and then reading the PUT requests that follow. One test signs the user out while
 * executions are at different stages. The other lets the timer find an interrupted run, and then
 * reports two ends for it. Both sign a user in before they store tasks, because tasks are kept per
 * user.
 */
import { expect, onTestFinished, test, vi } from 'vitest';
import { authStore, getAuthStore } from '#page/foundation/account/auth-store.ts';
import { startOutbox } from '#page/foundation/requests/outbox.ts';
import { reportRun } from '#page/run-engine/reports.ts';
import { memoryStorage } from '#page/testing/memory-storage.ts';
import { settle, startServices } from '#page/testing/services.ts';
import { reportExecutionsToCloud } from './report-executions.ts';
import { changeTriggerTask, listTriggerTasks } from './trigger-task-store.ts';

test('executions that end with the sign-out are reported with the token of their user', async () => {
  vi.stubGlobal('localStorage', memoryStorage());
  for (const level of ['log', 'warn', 'error'] as const) vi.spyOn(console, level).mockReturnValue();
  const reports: unknown[] = [];
  vi.stubGlobal('fetch', async (address: string, { method, headers, body }: RequestInit) => {
    const { Authorization: token } = headers as Record<string, string>;
    if (method === 'PUT') {
      // Keeps the token beside the execution's id, as the request is sent around the sign-out and
      // must still carry the old one.
      reports.push([new URL(address).pathname.split('/').at(-1), token, JSON.parse(String(body))]);
    }
    return Response.json({});
  });
  authStore.setState({ token: 'a', user_id: 1 });
  reportExecutionsToCloud();
  startOutbox();
  await settle();
  // The first has a chat task and is at work, the second has only a session and so counts as
  // queued, and the third is settled. The sign-out cancels just the first.
  changeTriggerTask('at-work', { projectId: 'p', chatTaskId: 't' });
  changeTriggerTask('queued', { projectId: 'p' });
  changeTriggerTask('settled', { end: { status: 'completed' }, isSettled: true });
  getAuthStore().logout();
  await settle();
  expect(reports).toEqual([['at-work', 'Bearer a', { status: 'cancelled' }]]);
  expect(listTriggerTasks(1)).toEqual([]);
});

test('a run that was interrupted can still be cancelled, and then ends only once', async () => {
  vi.stubGlobal('localStorage', memoryStorage());
  // Other timers stay real, so only the repeated look of watchUnseenEnds has to be advanced by
  // hand.
  vi.useFakeTimers({ toFake: ['setInterval'] });
  onTestFinished(() => void vi.useRealTimers());
  const run = { run_id: 't', status: 'interrupted', updated_at: 1 };
  const services = startServices({
    'GET /runs': () => ({ runs: [run] }),
    'PUT /api/v1/execution/e': {},
  });
  authStore.setState({ token: 'a', user_id: 1 });
  changeTriggerTask('e', { projectId: 'p', chatTaskId: 't' });
  reportExecutionsToCloud();
  // The look at 15 seconds only notes the end, and the one at 30 seconds reports it. The last two
  // find isInterrupted set and must report nothing more.
  for (let look = 0; look < 4; look += 1) {
    vi.advanceTimersByTime(15_000);
    await settle();
  }
  // The interruption hasn't settled the execution, so "cancelled" still goes out. It does settle
  // it, and "completed" is then dropped.
  for (const status of ['cancelled', 'completed'] as const) {
    await reportRun('executionChanged', { executionId: 'e', change: { status } });
  }
  await settle();
  expect(services.requestsTo('PUT /api/v1/execution/e').map(({ body }) => body)).toMatchObject([
    { status: 'failed', is_resumable: true },
    { status: 'cancelled' },
  ]);
});
