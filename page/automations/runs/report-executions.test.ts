import { expect, test, vi } from 'vitest';
import { authStore, getAuthStore } from '#page/foundation/account/auth-store.ts';
import { startOutbox } from '#page/foundation/requests/outbox.ts';
import { memoryStorage } from '#page/testing/memory-storage.ts';
import { settle } from '#page/testing/services.ts';
import { reportExecutionsToCloud } from './report-executions.ts';
import { changeTriggerTask, listTriggerTasks } from './trigger-task-store.ts';

test('executions that end with the sign-out are reported with the token of their user', async () => {
  vi.stubGlobal('localStorage', memoryStorage());
  for (const level of ['log', 'warn', 'error'] as const) vi.spyOn(console, level).mockReturnValue();
  const reports: unknown[] = [];
  vi.stubGlobal('fetch', async (address: string, { method, headers, body }: RequestInit) => {
    const { Authorization: token } = headers as Record<string, string>;
    if (method === 'PUT') {
      reports.push([new URL(address).pathname.split('/').at(-1), token, JSON.parse(String(body))]);
    }
    return Response.json({});
  });
  authStore.setState({ token: 'a', user_id: 1 });
  reportExecutionsToCloud();
  startOutbox();
  await settle();
  changeTriggerTask('at-work', { projectId: 'p', chatTaskId: 't' });
  changeTriggerTask('queued', { projectId: 'p' });
  changeTriggerTask('settled', { end: { status: 'completed' }, isSettled: true });
  getAuthStore().logout();
  await settle();
  expect(reports).toEqual([['at-work', 'Bearer a', { status: 'cancelled' }]]);
  expect(listTriggerTasks(1)).toEqual([]);
});
