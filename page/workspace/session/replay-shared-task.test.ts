import { afterEach, beforeEach, expect, test } from 'vitest';
import { PROJECT, type RunServices, startRunServices } from '#page/testing/runs.ts';
import { refusal, settle } from '#page/testing/services.ts';
import { replaySharedTask } from './replay-shared-task.ts';

let services: RunServices;

beforeEach(() => {
  services = startRunServices();
});

afterEach(() => services.stop());

test("a shared task is played under its own id, and its link can't lead to another address", async () => {
  const info = '/api/v1/chat/share/info/..%2F..%2Fuser';
  services.answer(`GET ${info}`, () => ({ question: 'Compare apps|secret' }));
  await replaySharedTask(PROJECT, '../../user__task-1');
  await settle();
  const paths = services.asked.map(({ path }) => path);
  expect(paths).toContain('/api/v1/chat/share/playback/..%2F..%2Fuser?delay_time=0.1');
  expect(services.chat.getState().activeTaskId).toBe('task-1');
  expect(services.task()).toMatchObject({
    type: 'share',
    messages: [{ role: 'user', content: 'Compare apps' }],
  });
});

test('a shared task is played even if the cloud does not tell its question', async () => {
  services.answer('GET /api/v1/chat/share/info/token', () => refusal('Not now', 500));
  await replaySharedTask(PROJECT, 'token__task-1');
  await settle();
  const stream = services.lastStream('/api/v1/chat/share/playback/token');
  await stream.send('confirmed', { question: 'Compare apps' });
  expect(services.task().messages).toMatchObject([{ role: 'user', content: 'Compare apps' }]);
});

test.each(['', 'token', 'token__', '__task', '..__task'])(
  'the link "%s" is rejected',
  async (link) => {
    const before = services.asked.length;
    await replaySharedTask(PROJECT, link);
    expect(services.errors).toHaveLength(1);
    expect(services.asked).toHaveLength(before);
    expect(Object.keys(services.chat.getState().tasks)).toHaveLength(1);
  },
);
