/*
 * Checks what happens after a reload to work that the backend may not have received: answers, a
 * plan's start and a whole task. The saved task record links the steps, since it tells what is
 * still unsent and is updated once the backend has accepted it. Each test therefore begins with a
 * stored record and looks at the requests, the record or both.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { PROJECT, type RunServices, startRunServices } from '#page/testing/runs.ts';
import { heldAnswer, settle } from '#page/testing/services.ts';
import { keepAnswer } from '../chat/task/replies.ts';
import type { TaskRecord } from '../chat/transcript/task-record.ts';
import {
  changeTaskRecord,
  getTaskRecord,
  saveTaskRecord,
} from '../chat/transcript/task-records.ts';
import { beginUnsent, sendUnsent } from './unsent-work.ts';

const REPLY = `POST /chat/${PROJECT}/human-reply` as const;
/**
 * The part after 'ask:' becomes the interaction id of the reply, here '1'.
 */
const RECORD: TaskRecord = {
  taskId: 'task',
  projectId: PROJECT,
  createdAt: 1,
  question: 'Write a report',
  attaches: [],
  answers: [{ askId: 'ask:1', text: 'In English', at: 1, isUnsent: true }],
};

let services: RunServices;
beforeEach(async () => {
  services = startRunServices();
  await saveTaskRecord(RECORD);
});
afterEach(async () => {
  vi.useRealTimers();
  await services.stop();
});

test('an answer that still does not reach the backend is sent again the next time', async () => {
  vi.useFakeTimers({ toFake: ['setTimeout'] });
  services.answer(REPLY, () => {
    throw new TypeError('Failed to fetch');
  });
  const sending = sendUnsent(services.chat, RECORD);
  await vi.advanceTimersByTimeAsync(10_000);
  await sending;
  // The failure is caught, and the answer keeps its isUnsent mark for the next attempt.
  expect(getTaskRecord('task')?.answers).toEqual(RECORD.answers);

  services.answer(REPLY, { code: 0 });
  await sendUnsent(services.chat, RECORD);
  expect(services.requestsTo(REPLY).at(-1)?.body).toMatchObject({
    reply: 'In English',
    interaction_id: '1',
    decision_request_id: 'desktop-reply:1',
  });
  // Keeping the answer again after a successful reply drops the mark.
  expect(getTaskRecord('task')?.answers).toEqual([{ askId: 'ask:1', text: 'In English', at: 1 }]);
});

test('what the user answers in the meantime is kept', async () => {
  const { promise, give } = heldAnswer<{ code: 0 }>();
  services.answer(REPLY, () => promise);
  const sending = sendUnsent(services.chat, RECORD);
  await settle();
  // Saved while the first reply is still on its way. Writing back the record that sendUnsent was
  // given would lose this answer.
  await keepAnswer('task', 'ask:2', 'As a table');
  give({ code: 0 });
  await sending;
  const texts = getTaskRecord('task')?.answers.map(({ text }) => text);
  expect(texts).toEqual(['In English', 'As a table']);
});

test('a plan that was started just before a reload starts once', async () => {
  // Has startedAt but no isSent, which is what makes sendUnsent send the start.
  const plan = { id: 'plan', subtasks: [{ id: '1', content: 'Look' }], startedAt: 1 };
  await saveTaskRecord({ ...RECORD, answers: [], plan });
  for (let reload = 0; reload < 2; reload++) {
    await sendUnsent(services.chat, getTaskRecord('task') ?? RECORD);
    // sendUnsent doesn't wait for the start, so this lets it finish before the next round reads
    // the record.
    await settle();
  }
  expect(services.requestsTo(`POST /task/${PROJECT}/start`)).toHaveLength(1);
});

test('a task that reached the backend just when its page was closed is followed, not begun again', async () => {
  vi.useFakeTimers({ toFake: ['setTimeout'] });
  services.answer('GET /runs', { runs: [{ run_id: 'task', project_id: PROJECT, version: 1 }] });
  const beginning = beginUnsent(services.chat, RECORD);
  // Covers the second that beginUnsent waits before it asks for the runs.
  await vi.advanceTimersByTimeAsync(1000);
  await beginning;
  await settle();
  // The listed run is checked before anything is begun, so only its stream is opened.
  expect(services.streams.map(({ path }) => path)).toEqual(['/runs/task/stream']);
});

test('a task that the user stops before it is begun after all stays stopped', async () => {
  vi.useFakeTimers({ toFake: ['setTimeout'] });
  // Recent enough to be begun; with the old createdAt of 1, its age alone would prevent the start
  // and the stop would go untested.
  const recent = { ...RECORD, createdAt: Date.now() };
  await saveTaskRecord(recent);
  const beginning = beginUnsent(services.chat, recent);
  // In another tab.
  await changeTaskRecord('task', { stoppedAt: Date.now() });
  // The record is read again after this wait, so the stop is seen although the record passed in
  // doesn't have it.
  await vi.advanceTimersByTimeAsync(1000);
  await beginning;
  expect(services.requestsTo('POST /chat')).toEqual([]);
});
