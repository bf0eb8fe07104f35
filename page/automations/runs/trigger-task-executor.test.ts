/*
 * Checks what executeTask does when a task can't simply be queued: the user signs out, the session
 * was archived, or the cloud doesn't answer. These tests store the task with its event first,
 * because executeTask passes over an execution whose event is no longer stored. They judge the
 * outcome by the names of the requests that were made. The last test leaves executeTask out and
 * changes a stored task while storage is full.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import type { CreatedExecution } from '#api/automations.ts';
import { authStore, getAuthStore } from '#page/foundation/account/auth-store.ts';
import { spaceStore } from '#page/foundation/spaces/space-store.ts';
import { toast } from '#page/kit/components/toaster.tsx';
import { memoryStorage } from '#page/testing/memory-storage.ts';
import { settle, startServices } from '#page/testing/services.ts';
import { executeTask } from './trigger-task-executor.ts';
import { changeTriggerTask, findTriggerTask } from './trigger-task-store.ts';

beforeEach(() => {
  vi.stubGlobal('localStorage', memoryStorage());
  for (const level of ['log', 'warn', 'error'] as const) vi.spyOn(console, level).mockReturnValue();
});
// Fake timers and the spies on the toast and the console would otherwise carry over into the next
// test.
afterEach(() => {
  vi.useRealTimers();
  vi.restoreAllMocks();
});

const NEWS: CreatedExecution = {
  ...{ trigger_id: 5, execution_id: 'e', trigger_type: 'schedule' },
  ...{ task_prompt: 'Read the news', project_id: 'anns' },
};

test('a task that still waits for the backend is not given to the next user', async () => {
  const failed = vi.spyOn(toast, 'error').mockReturnValue('');
  vi.useFakeTimers({ toFake: ['setTimeout', 'performance'] });
  // The backend becomes ready only after the users have changed, which holds executeTask in its
  // wait across the sign-out.
  let isReady = false;
  const services = startServices();
  services.answer(
    'GET /health' as never,
    (() => (isReady ? { status: 'ok' } : undefined)) as never,
  );
  authStore.setState({ token: 'a', user_id: 1 });
  changeTriggerTask('e', { triggerId: 5, event: NEWS });
  const executing = executeTask(NEWS);
  await settle();

  getAuthStore().logout();
  // Tasks are stored under the id of their user. With user 2 signed in, the event of "e" is no
  // longer found, so queueTask returns false before it looks for a session. It doesn't throw,
  // which is why no error toast may appear either.
  authStore.setState({ token: 'b', user_id: 2 });
  // Gives a task that wrongly went on a Space to land in, so that the mistake would show as a
  // request.
  spaceStore.setState({ activeSpaceId: 'bobs' });
  isReady = true;
  await vi.advanceTimersByTimeAsync(1000);
  await executing;
  expect(services.names.filter((name) => !name.startsWith('GET'))).toEqual([]);
  expect(failed).not.toHaveBeenCalled();
});

test('an automation that a cloud has kept without its session is deleted when it is due', async () => {
  // The automation still exists, but its session is listed as archived. findSession therefore
  // returns null, and queueTask deletes the automation instead of creating the session again.
  const services = startServices({
    'GET /api/v1/trigger/5': { id: 5, name: 'News', space_id: 's', project_id: 'anns' },
    'GET /api/v1/spaces/s/projects': [{ id: 'anns', space_id: 's', status: 'archived' }],
    'DELETE /api/v1/trigger/5': {},
  });
  services.answer('GET /health' as never, { status: 'ok' } as never);
  authStore.setState({ token: 'a', user_id: 1 });
  changeTriggerTask('e', { triggerId: 5, event: NEWS });
  await executeTask(NEWS);
  expect(services.names.filter((name) => !name.startsWith('GET'))).toEqual([
    'DELETE /api/v1/trigger/5',
  ]);
});

test('a task whose session is gone waits until the cloud says in which Space it belongs', async () => {
  vi.useFakeTimers({ toFake: ['setTimeout', 'performance'] });
  const services = startServices({
    'GET /health': { status: 'ok' },
    'GET /api/v1/trigger/6': () => {
      // This is how fetch fails without a connection. executeTask then plans another try instead
      // of reporting the execution as failed.
      throw new TypeError('Failed to fetch');
    },
    'GET /api/v1/spaces/news/projects': [],
  } as never);
  authStore.setState({ token: 'a', user_id: 1 });
  // If the active Space were used in place of the unknown one, a POST for "other" would appear
  // among the requests.
  spaceStore.setState({ activeSpaceId: 'other' });
  const event = { ...NEWS, trigger_id: 6, execution_id: 'f' };
  changeTriggerTask('f', { triggerId: 6, event });
  const executing = executeTask(event);
  await vi.advanceTimersByTimeAsync(10_000);
  await executing;
  const created = () => services.names.filter((name) => /^POST .*projects$/.test(name));
  expect(created()).toEqual([]);

  services.answer('GET /api/v1/trigger/6', { id: 6, space_id: 'news' });
  // Lets the 15 seconds before the next try pass. The cloud now names the Space, so the session is
  // created in "news".
  await vi.advanceTimersByTimeAsync(15_000);
  await vi.waitFor(() => expect(created()).toEqual(['POST /api/v1/spaces/news/projects']));
});

test('where a task is queued is recorded in the room that its call took', () => {
  changeTriggerTask('e', { triggerId: 5, event: NEWS });
  const storage = localStorage;
  vi.stubGlobal('localStorage', {
    getItem: storage.getItem,
    removeItem: storage.removeItem,
    // Refuses to write while more than one entry is kept, and at first there are two: the list and
    // the event.
    setItem(key: string, text: string) {
      if (Object.keys(storage).length > 1) throw new DOMException('Full', 'QuotaExceededError');
      storage.setItem(key, text);
    },
  });
  // Works only because changeTriggerTask removes the event before it writes the list. In the other
  // order the write would be refused, and the projectId would be lost.
  changeTriggerTask('e', { event: undefined, projectId: 'anns' });
  expect(findTriggerTask('e')).toMatchObject({ projectId: 'anns' });
});
