/*
 * Checks when a workforce plan starts by itself, and what holds it back: edits, saves here or in
 * another tab, waiting messages, a stopped task or a refused start. The setup brings a task to an
 * unconfirmed plan with one subtask, whose countdown runs on a fake clock. Tests then move that
 * clock and count the start requests. The last test follows the plan's text while it streams in.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { PROJECT, type RunServices, startRunServices } from '#page/testing/runs.ts';
import { heldAnswer, refusal, settle } from '#page/testing/services.ts';
import { planEdits } from '#page/workspace/chat/messages/planner/plan-edits.ts';
import { getProjectStore } from '../../projects/index.ts';
import type { QueuedMessage } from '../../projects/project-types.ts';
import { sendUnsent } from '../../projects/unsent-work.ts';
import { findPlan } from '../transcript/folds/plan.ts';
import { changeTaskRecord, getTaskRecord } from '../transcript/task-records.ts';

let services: RunServices;

// The clock is faked after the task has started but before the plan arrives, because the
// countdown's timer and deadline must both come from the fake clock. Only timeouts and the date
// are replaced; other scheduling stays real.
beforeEach(async () => {
  for (const method of ['log', 'warn', 'error'] as const) {
    vi.spyOn(console, method).mockImplementation(() => {});
  }
  services = startRunServices();
  const { startTask } = services.chat.getState();
  await startTask('any', { projectId: PROJECT, question: 'Plan it', sessionMode: 'workforce' });
  await settle();
  await services.lastStream().send('confirmed', {});
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout', 'Date'] });
  await services.lastStream().send('to_sub_tasks', { sub_tasks: [{ id: 's1', content: 'One' }] });
});

afterEach(async () => {
  vi.useRealTimers();
  await services.stop();
});

/**
 * Counts requests, not successes: a refused start counts too.
 */
const started = () => services.requestsTo(`POST /task/${PROJECT}/start`).length;
const taskId = () => services.chat.getState().activeTaskId ?? '';

/**
 * Takes fractions as well: 0.016 seconds are the 16 ms after which frequent steps are shown.
 */
async function wait(seconds: number): Promise<void> {
  await vi.advanceTimersByTimeAsync(seconds * 1000);
  await settle();
}

// The delay is 30 seconds, so 29 must not be enough and one more must be.
test('a plan that nobody touches starts by itself', async () => {
  await wait(29);
  expect(started()).toBe(0);
  await wait(1);
  expect(started()).toBe(1);
  expect(services.task()).toMatchObject({ status: 'running', autoConfirmDeadline: null });
});

test('a plan that is being edited waits, and its countdown restarts once it is saved', async () => {
  const chat = services.chat.getState();
  await wait(20);
  chat.updateTask(taskId(), ({ taskInfo: [first, ...others] }) => ({
    planDirty: true,
    taskInfo: [{ id: 's1', ...first, content: 'Another' }, ...others],
  }));
  // The countdown ends here, at 30 seconds, finds the plan dirty and only clears the deadline.
  // Nothing counts down again until the plan is saved.
  await wait(10);
  expect(started()).toBe(0);
  expect(services.task()).toMatchObject({ planDirty: true, autoConfirmDeadline: null });

  await chat.savePlan(taskId());
  expect(services.requestsTo(`PUT /task/${PROJECT}`).at(-1)?.body?.task).toMatchObject([
    { id: 's1', content: 'Another' },
  ]);
  // Counted from the save, not from the plan's arrival.
  await wait(30);
  expect(started()).toBe(1);
});

test('what is written while a plan is being saved stays', async () => {
  const { updateTask, savePlan } = services.chat.getState();
  const write = (content: string) =>
    updateTask(taskId(), { planDirty: true, taskInfo: [{ id: 's1', content }] });
  const answer = heldAnswer();
  services.answer(`PUT /task/${PROJECT}`, () => answer.promise);
  write('First');
  // Not awaited: the save has already taken the list with 'First' and now hangs on the held
  // answer, so the next write falls in between. When the answer comes, the task's list is no
  // longer the one that was sent, and the save leaves the plan dirty.
  const saving = savePlan(taskId());
  write('First and second');
  answer.give({});
  await saving;
  await services.lastStream().send('request_usage', { tokens: 5 });
  expect(services.task().taskInfo).toMatchObject([{ content: 'First and second' }]);
  expect(services.task().planDirty).toBe(true);
});

test('a plan that a reload keeps from being saved is saved afterwards', async () => {
  planEdits(services.chat, taskId()).update(0, 'Another');
  // This answer is never given, which leaves the save as a reload would: the draft is in the
  // record, marked as being saved, but unconfirmed.
  services.answer(`PUT /task/${PROJECT}`, () => heldAnswer().promise);
  void services.chat.getState().savePlan(taskId());
  await settle();
  const record = getTaskRecord(taskId());

  services.answer(`PUT /task/${PROJECT}`, {});
  if (record) await sendUnsent(services.chat, record);
  await settle();
  const saved = services.requestsTo(`PUT /task/${PROJECT}`);
  const plan = [{ id: 's1', content: 'Another' }];
  // The same plan twice: once from the save that hangs, once from sending the unsent work.
  expect(saved.map(({ body }) => body?.task)).toMatchObject([plan, plan]);
  expect(services.task().planDirty).toBe(false);
});

test('a plan that is being edited in another tab waits, also if it can not be saved there', async () => {
  await wait(20);
  const { updateTask, savePlan } = services.chat.getState();
  planEdits(services.chat, taskId()).update(0, 'Another');
  services.answer(`PUT /task/${PROJECT}`, () => refusal('Full', 507));
  // The refused save keeps the edits as a draft in the record. That draft alone must hold the plan
  // back once this tab's own dirty mark is gone.
  await savePlan(taskId());
  services.answer(`PUT /task/${PROJECT}`, {});
  // Each tab has the record, but only the other one the editor.
  updateTask(taskId(), { planDirty: false });
  await wait(60);
  expect(started()).toBe(0);
});

test('a plan that is saved in another tab is counted down anew', async () => {
  await wait(20);
  const id = findPlan(services.task())?.id ?? '';
  // Changes the record directly, as a save elsewhere would, so nothing here restarts the countdown
  // at once. It ends at 30 seconds, sees that the recorded plan differs from the one it began
  // with, and counts another 30. The start is therefore due at 60 seconds: 20 + 29 is too early,
  // and 11 more reach it.
  await changeTaskRecord(taskId(), { plan: { id, subtasks: [{ id: 's1', content: 'Another' }] } });
  await wait(29);
  expect(started()).toBe(0);
  await wait(11);
  expect(started()).toBe(1);
});

test('a plan waits as long as a message of the user does, and is then counted down anew', async () => {
  const { addQueuedMessage, removeQueuedMessage } = getProjectStore();
  const queue = (task_id: string, more: Partial<QueuedMessage> = {}) =>
    addQueuedMessage(PROJECT, {
      ...{ task_id, content: 'Leave out the cake', timestamp: 1, attaches: [] },
      ...more,
    });
  // Nobody is there who could start the plan.
  queue('automatic', { source: 'scheduled', executionId: 'e' });
  // Neither this message nor the scheduled one may hold the plan, so the deadline stays.
  queue('from a phone', { source: 'remote_control' });
  expect(services.task().autoConfirmDeadline).toBeGreaterThan(Date.now());
  await wait(20);
  // Stops the countdown after 20 seconds. The remaining 10 are not kept: removing the message
  // begins a full 30 again.
  queue('written');
  expect(services.task().autoConfirmDeadline).toBeNull();
  await wait(60);
  expect(started()).toBe(0);
  removeQueuedMessage(PROJECT, 'written');
  await wait(29);
  expect(started()).toBe(0);
  await wait(1);
  expect(started()).toBe(1);
});

test('a stopped task starts no plan', async () => {
  services.chat.getState().endTask(taskId());
  await wait(60);
  expect(started()).toBe(0);
});

test('a plan that could not be started can be confirmed again', async () => {
  services.answer(`POST /task/${PROJECT}/start`, () => refusal('Full', 507));
  // The refusal takes the start mark off the recorded plan, which makes it confirmable again. Its
  // countdown entry stays, so the plan gets no second countdown.
  await services.chat.getState().handleConfirmTask(PROJECT, taskId());
  expect(services.task()).toMatchObject({ status: 'pending', taskTime: 0 });
  expect(services.task().messages.at(-1)?.isConfirm).toBe(false);
  expect(services.notices).toEqual([
    'Failed to start task. Please check your model configuration.',
  ]);
  // Trying again by itself would only repeat the notice.
  await wait(60);
  // This one request is the refused start from above.
  expect(started()).toBe(1);
});

test('the plan is shown as it is written', async () => {
  services.chat.getState().create('other');
  const task = services.chat.getState();
  await services.stop();
  await task.startTask('any', { projectId: PROJECT, question: 'Plan', sessionMode: 'workforce' });
  await settle();
  const stream = services.lastStream();
  await stream.send('confirmed', {});
  // 'Plan' repeats 'Pl' and goes on, so it replaces it, while ' more' is appended: the result is
  // 'Plan more'. The pieces are a frequent step, so none shows before the 16 ms have passed.
  for (const content of ['Pl', 'Plan', ' more']) await stream.send('decompose_text', { content });
  expect(services.task().streamingDecomposeText).toBe('');
  await wait(0.016);
  expect(services.task().streamingDecomposeText).toBe('Plan more');
  // The first plan was refused.
  await stream.send('decompose_text', { content: 'Another', is_whole: true });
  await wait(0.016);
  // A piece marked as whole replaces the text so far instead of extending it.
  expect(services.task().streamingDecomposeText).toBe('Another');
  await stream.send('wait_confirm', { content: 'No plan is needed.' });
  await wait(0.016);
  expect(services.task().streamingDecomposeText).toBe('');
});
