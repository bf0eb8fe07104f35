/*
 * Checks pausing and resuming on a task that is written straight into the chat store, without a
 * stream. The task starts out with 500 ms from earlier work and has been running since 4000, while
 * the clock stands at 10,000 throughout.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { PROJECT, type RunServices, startRunServices } from '#page/testing/runs.ts';
import { refusal } from '#page/testing/services.ts';
import { continueTask, pauseTask } from './stop-work.ts';

const REQUEST = `PUT /task/${PROJECT}/take-control`;
let services: RunServices;

beforeEach(() => {
  // `control` logs each failed request before it passes the error on, and the tests provoke such
  // failures.
  for (const method of ['log', 'error'] as const) {
    vi.spyOn(console, method).mockImplementation(() => {});
  }
  vi.useFakeTimers({ toFake: ['Date'], now: 10_000 });
  services = startRunServices();
  services.chat.getState().create('t');
  services.chat.getState().updateTask('t', { status: 'running', taskTime: 4000, elapsed: 500 });
});

afterEach(() => {
  vi.useRealTimers();
  return services.stop();
});

const control = (action: 'pause' | 'resume', taskId = 't') =>
  (action === 'pause' ? pauseTask : continueTask)({
    chat: services.chat,
    projectId: PROJECT,
    taskId,
  });

test('the clock stands still while the user has the task', async () => {
  await control('pause');
  // The earlier 500 ms plus 10,000 - 4000 make 6500.
  expect(services.task('t')).toMatchObject({ status: 'pause', taskTime: 0, elapsed: 6500 });
  // Paused already, it has not worked since.
  await control('pause');
  expect(services.task('t').elapsed).toBe(6500);
  await control('resume');
  expect(services.task('t')).toMatchObject({ status: 'running', taskTime: 10_000, elapsed: 6500 });
  expect(services.requestsTo(REQUEST).map(({ body }) => body?.action)).toEqual([
    'pause',
    'pause',
    'resume',
  ]);
  // Without a record for the id, `control` throws before it sends anything.
  await expect(control('pause', 'gone')).rejects.toThrow();
});

test('a failed pause is undone, unless the task has ended meanwhile', async () => {
  services.answer(REQUEST, () => refusal('No', 500));
  await expect(control('pause')).rejects.toThrow('No');
  expect(services.task('t')).toMatchObject({ status: 'running', taskTime: 4000, elapsed: 500 });

  // `control` runs up to its request before it returns, so the pause is already recorded when the
  // next line ends the task.
  const pausing = control('pause');
  services.chat.getState().updateTask('t', { status: 'finished' });
  await expect(pausing).rejects.toThrow('No');
  expect(services.task('t').status).toBe('finished');
});
