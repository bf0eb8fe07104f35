import { afterEach, expect, test, vi } from 'vitest';
import type { CreatedExecution } from '#api/automations.ts';
import { authStore, getAuthStore } from '#page/foundation/account/auth-store.ts';
import { spaceStore } from '#page/foundation/spaces/space-store.ts';
import { toast } from '#page/kit/components/toaster.tsx';
import { memoryStorage } from '#page/testing/memory-storage.ts';
import { settle, startServices } from '#page/testing/services.ts';
import { executeTask } from './trigger-task-executor.ts';
import { changeTriggerTask } from './trigger-task-store.ts';

afterEach(() => vi.restoreAllMocks());

test('a task that still waits for the backend is not given to the next user', async () => {
  vi.stubGlobal('localStorage', memoryStorage());
  for (const level of ['log', 'warn', 'error'] as const) vi.spyOn(console, level).mockReturnValue();
  const failed = vi.spyOn(toast, 'error').mockReturnValue('');
  vi.useFakeTimers({ toFake: ['setTimeout', 'performance'] });
  let isReady = false;
  const services = startServices();
  services.answer(
    'GET /health' as never,
    (() => (isReady ? { status: 'ok' } : undefined)) as never,
  );
  authStore.setState({ token: 'a', user_id: 1 });
  const event: CreatedExecution = {
    ...{ trigger_id: 5, execution_id: 'e', trigger_type: 'schedule' },
    ...{ task_prompt: 'Read the news', project_id: 'anns' },
  };
  changeTriggerTask('e', { triggerId: 5, event });
  const executing = executeTask(event);
  await settle();

  getAuthStore().logout();
  authStore.setState({ token: 'b', user_id: 2 });
  spaceStore.setState({ activeSpaceId: 'bobs' });
  isReady = true;
  await vi.advanceTimersByTimeAsync(1000);
  await executing;
  expect(services.names.filter((name) => !name.startsWith('GET'))).toEqual([]);
  expect(failed).not.toHaveBeenCalled();
});
