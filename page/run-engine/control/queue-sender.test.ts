/*
 * Runs the queue sender against scripted backend answers and checks which waiting messages go out,
 * in what order, and what stays behind. The setup starts the sender, a test then changes the shown
 * task or the queue, and settling gives the sender time to react before requests, notices and
 * remaining messages are read. The sender follows the stores by itself, so the tests steer it
 * through state alone. An answer that matters must therefore be in place before the change that
 * frees the session, since that change sets off the sending.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { reportExecutionsToCloud } from '#page/automations/runs/report-executions.ts';
import { authStore, getAuthStore } from '#page/foundation/account/auth-store.ts';
import { PROJECT, type RunServices, startRunServices } from '#page/testing/runs.ts';
import { refusal, settle } from '#page/testing/services.ts';
import { agentMessage, userMessage } from '../chat/task/task.ts';
import type { ChatTask } from '../chat/task/task-types.ts';
import { saveTaskRecord } from '../chat/transcript/task-records.ts';
import { runProjectionStore } from '../events/index.ts';
import { forgetFollowUps } from '../follow-up-requests.ts';
import { getProjectStore } from '../projects/project-store.ts';
import { removeQueuedMessage, sendQueuedNow } from './message-queue.ts';
import { sendQueuedMessages } from './queue-sender.ts';
import { withdrawPlan } from './withdraw-plan.ts';

const NEXT = `/chat/${PROJECT}`;
const SKIP = `/chat/${PROJECT}/skip-task`;
const FINISHED: Partial<ChatTask> = {
  status: 'finished',
  messages: [userMessage('Write a report'), agentMessage('Done', { step: 'end' })],
};

let services: RunServices;
let stop: () => void;
/**
 * Not reset between tests, so no two queued messages in this file share an id, and records saved
 * under one id can't affect a later test.
 */
let nextId = 0;

beforeEach(() => {
  services = startRunServices();
  forgetFollowUps();
  getProjectStore().setHistoryLoadingProject(PROJECT, false);
  // With has_lock true the sender keeps the session's open stream, and messages go to the
  // session's own path. False would make it close the stream and start a new run through /chat.
  services.answer(`GET ${NEXT}/status`, () => ({ has_lock: true, status: 'done' }));
  // Comes last because the sender looks at the queue as soon as it starts, and needs the services
  // and the loaded history by then.
  stop = sendQueuedMessages(PROJECT);
});

afterEach(async () => {
  // Stopped before the services, so that no retry timer or store change sends anything while they
  // shut down.
  stop();
  vi.useRealTimers();
  await services.stop();
});

/**
 * Changes whichever task is active at the time of the call, so a test that has switched tasks or
 * had a message sent changes the new one.
 */
function changeShown(change: Partial<ChatTask>) {
  const { activeTaskId, updateTask } = services.chat.getState();
  updateTask(activeTaskId ?? '', change);
}

/**
 * Returns the id, under which the message also becomes a task once it is sent. Passing an
 * executionId in more turns it into an automation's message, which waits neither for the user's
 * decisions nor for a model.
 */
function queue(content: string, more = {}): string {
  const taskId = `queued-${nextId++}`;
  const message = { task_id: taskId, content, timestamp: Date.now(), attaches: [], ...more };
  getProjectStore().addQueuedMessage(PROJECT, message);
  return taskId;
}

const waiting = () =>
  getProjectStore().projects[PROJECT]?.queuedMessages.map(({ content }) => content);
/**
 * Counts attempts, not successes: a refused request is listed too. The path tells whether the
 * message continued the open stream or started a run through /chat.
 */
const questions = () =>
  services.asked
    .filter(({ method, path }) => method === 'POST' && (path === NEXT || path === '/chat'))
    .map(({ path, body }) => `${path} ${body?.question}`);

test('messages wait while the login has expired', async () => {
  changeShown(FINISHED);
  getAuthStore().expireToken('token');
  queue('One');
  await settle();
  expect(questions()).toEqual([]);
  // The sender also listens to the login, so the new token alone sets off the sending, without a
  // change to the queue or the task.
  authStore.setState({ token: 'renewed' });
  await settle();
  expect(questions()).toEqual([`${NEXT} One`]);
});

test('messages go one by one, each when the task before it has ended', async () => {
  changeShown({ status: 'running', messages: [userMessage('Write a report')] });
  const first = queue('One');
  queue('Two');
  queue('Of an automation', { executionId: 'e1' });
  await settle();
  expect(questions()).toEqual([]);

  changeShown(FINISHED);
  await settle();
  expect(questions()).toEqual([`${NEXT} One`]);
  // The queued id has become the task's id, and the page has switched to that task.
  expect(services.chat.getState()).toMatchObject({ activeTaskId: first, nextTaskId: first });
  expect(waiting()).toEqual(['Two', 'Of an automation']);

  // The user looks at an earlier task: the session is busy all the same.
  const [earlier = null] = Object.keys(services.chat.getState().tasks);
  services.chat.getState().setActiveTaskId(earlier);
  await settle();
  expect(questions()).toHaveLength(1);

  // Ends the task that was sent, by its id, because changeShown would reach the earlier one that
  // is active now.
  services.chat.getState().updateTask(first, FINISHED);
  await settle();
  expect(questions()).toEqual([`${NEXT} One`, `${NEXT} Two`]);
  expect(waiting()).toEqual(['Of an automation']);
});

test('without an open stream the message starts a run under its own id', async () => {
  // As after a reload: the backend has the session, this page reads nothing of it.
  await services.loseSessionStream();
  changeShown(FINISHED);
  const id = queue('One');
  await settle();
  expect(questions()).toEqual(['/chat One']);
  expect(services.requestsTo('POST /chat')[0]?.body?.task_id).toBe(id);
  expect(waiting()).toEqual([]);
});

// The first and third case stop isFree, the second leaves findReady without a message to send. In
// the last one only the other message is marked, so findReady still offers this one and the check
// for a busy session must hold it.
test.each<[string, () => void]>([
  ['a question is open', () => changeShown({ activeAsk: 'browser_agent' })],
  ['no model is set up', () => authStore.setState({ hasModelConfigured: false })],
  ['the history is loading', () => getProjectStore().setHistoryLoadingProject(PROJECT, true)],
  [
    'another sender is at it',
    () => getProjectStore().markQueuedMessageAsProcessing(PROJECT, queue('Remote')),
  ],
])('everything waits while %s', async (_, hold) => {
  // The task runs until both the obstacle and the message are in place, so that its end is the
  // moment at which the message would otherwise go.
  changeShown({ status: 'running' });
  hold();
  queue('One');
  changeShown(FINISHED);
  await settle();
  expect(questions()).toEqual([]);
});

test('a message behind a run that was cut off waits for what the user does with that', async () => {
  const run = { run_id: 'r1', project_id: PROJECT, status: 'interrupted', updated_at: 1 };
  const latest_attempt = { attempt_number: 1, status: 'interrupted' };
  const listed = { ...run, version: 1, latest_attempt };
  services.answer('GET /runs', () => ({ runs: [listed] }));
  changeShown({ status: 'running' });
  queue('One');
  // The page learns of the end before it learns how that came about.
  changeShown(FINISHED);
  await settle();
  expect(questions()).toEqual([]);
  // Once the run no longer counts as interrupted, the projection store's change makes the sender
  // look again. Neither the queue nor the task has changed here.
  runProjectionStore.expectStatus(PROJECT, 'r1', 'cancelled');
  await settle();
  expect(questions()).toEqual([`${NEXT} One`]);
});

// The run's time is in seconds, the queue's in milliseconds. The interruption at 2000 is 2,000,000
// ms: a message from 1000 lies before it at 1,000,000 and is held back, one from 3000 lies after
// it at 3,000,000 and releases both.
test('a later message from a phone lets its earlier ones go first after an interruption', async () => {
  const run = { run_id: 'r3', project_id: PROJECT, status: 'interrupted', updated_at: 2000 };
  const latest_attempt = { attempt_number: 1, status: 'interrupted' };
  services.answer('GET /runs', () => ({ runs: [{ ...run, version: 1, latest_attempt }] }));
  const items: object[] = [];
  services.answer(`GET /projects/${PROJECT}/follow-ups`, () => ({ items }));
  const say = (content: string, created_at: number) => {
    const source = 'remote_control';
    // Must come before the call of queue, which raises nextId: only then do the backend's item and
    // the queued message carry the same id.
    items.push({ request_id: `queued-${nextId}`, content, created_at, source });
    forgetFollowUps();
    queue(content, { source, timestamp: created_at * 1000 });
  };
  changeShown({ status: 'running' });
  say('Before', 1000);
  changeShown(FINISHED);
  await settle();
  expect(questions()).toEqual([]);
  say('After', 3000);
  await settle();
  expect(questions()).toEqual([`${NEXT} Before`]);
  changeShown(FINISHED);
  await settle();
  // The later message needs no other to release it, because its own timestamp is past the
  // interruption.
  expect(questions()).toEqual([`${NEXT} Before`, `${NEXT} After`]);
  runProjectionStore.expectStatus(PROJECT, 'r3', 'cancelled');
});

test('a message waits while the request before it is written anew, unless it is sent now', async () => {
  const stream = await services.begin();
  await stream.send('to_sub_tasks', { sub_tasks: [{ id: '1', content: 'Read' }] });
  const taskId = services.chat.getState().activeTaskId ?? '';
  queue('One');
  const second = queue('Two');
  withdrawPlan({ projectId: PROJECT, taskId, chat: services.chat });
  // As after a reload, or while the user looks at an earlier task.
  const { create, updateTask } = services.chat.getState();
  // The active task is now a finished one, so the session counts as free and only the withdrawn
  // request can hold the messages back.
  updateTask(create('earlier'), FINISHED);
  await settle();
  expect(questions()).toEqual(['/chat Write a report']);
  // Being sent now lifts the hold for this message alone and ranks it first. The other one stays,
  // although it was queued earlier.
  getProjectStore().prioritizeQueuedMessage(PROJECT, second);
  await settle();
  expect(questions()).toEqual(['/chat Write a report', '/chat Two']);
  expect(waiting()).toEqual(['One']);
});

test("an automation's task that the user stopped before the backend had it does not begin again", async () => {
  changeShown(FINISHED);
  const timestamp = Date.now();
  const content = 'Water the plants';
  // The record's id is made of the timestamp and the execution id, not of the queued id. The
  // sender's own check for a task already begun therefore misses it, and the execution's path has
  // to recognize it. That path ends without an error, so the message leaves the queue.
  await saveTaskRecord({
    taskId: `${timestamp}-e1`,
    projectId: PROJECT,
    createdAt: timestamp,
    question: content,
    attaches: [],
    answers: [],
    stoppedAt: timestamp,
  });
  const request_id = queue(content, { executionId: 'e1', timestamp });
  services.answer(`GET /projects/${PROJECT}/follow-ups`, {
    items: [{ request_id, content, status: 'pending' }],
  });
  await settle();
  expect(waiting()).toEqual([]);
  expect(questions()).toEqual([]);
});

test('a message waits for the one that the user has sent in the meantime', async () => {
  // Starts the other task while the sender, which has already claimed the message, asks for the
  // runs. Only its second check for a busy session can notice this; it then releases the message
  // unsent.
  services.answer('GET /runs', () => {
    changeShown({ status: 'running' });
    return { runs: [] };
  });
  changeShown(FINISHED);
  queue('One');
  await settle();
  expect(questions()).toEqual([]);
  // The old answer would set the task running again at the next look, and the message would never
  // go.
  services.answer('GET /runs', () => ({ runs: [] }));
  changeShown(FINISHED);
  await settle();
  expect(questions()).toEqual([`${NEXT} One`]);
});

test('a refused message is retried after longer and longer pauses, and reported once', async () => {
  // Microtasks stay real, so the sender still looks after a change, while its pauses pass only
  // when the test moves the clock.
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout', 'Date'] });
  services.answer(`POST ${NEXT}`, () => refusal('Too busy', 503));
  changeShown(FINISHED);
  queue('One');
  await settle();
  expect(questions()).toHaveLength(1);
  // The failed attempt leaves nothing behind.
  expect(Object.keys(services.chat.getState().tasks)).toHaveLength(1);
  // Taking the message back hides its task and makes the one shown before active again.
  expect(services.task()).toMatchObject(FINISHED);

  const tries = [];
  for (const seconds of [1, 1, 1, 2, 2]) {
    vi.advanceTimersByTime(seconds * 1000);
    await settle();
    tries.push(questions().length);
  }
  // The pauses double: tries come 1 s, then 2 s, then 4 s after the one before, at seconds 1, 3
  // and 7. The steps end at 1, 2, 3, 5 and 7, so the count rises at the first, third and fifth.
  // The next pause is 8 s, hence the 8000 below.
  expect(tries).toEqual([2, 2, 3, 3, 4]);
  expect(services.notices).toEqual(['Too busy']);

  services.answer(`POST ${NEXT}`, () => ({}));
  vi.advanceTimersByTime(8000);
  await settle();
  expect(waiting()).toEqual([]);
});

test('a session that was deleted elsewhere begins no work, and shows the message with the reason', async () => {
  await services.loseSessionStream();
  // Without a stream the task is entered in the history before its run is requested, so this
  // refusal comes before any question is asked.
  services.answer('POST /api/v1/chat/history', () => refusal('This session was deleted', 410));
  changeShown(FINISHED);
  const id = queue('One');
  await settle();
  expect(questions()).toEqual([]);
  expect(waiting()).toEqual([]);
  expect(services.notices).toEqual(['This session was deleted']);
  const shown = services.task(id).messages.map(({ content }) => content);
  expect(shown).toEqual(['One', expect.stringContaining('This session was deleted')]);
});

// Status 422 blames the message itself, so the sender passes over it to the next. After a 503 it
// would stop there, as those behind would fail too.
test('a message that can not be sent as it is holds none of the others back', async () => {
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout', 'Date'] });
  services.answer(`POST ${NEXT}`, ({ body }) =>
    body?.question === 'Three' ? {} : refusal('question is missing', 422),
  );
  changeShown(FINISHED);
  for (const text of ['', ' ', 'Three']) queue(text);
  for (let turn = 0; turn < 3; turn += 1) await settle();
  expect(waiting()).toEqual(['', ' ']);
  // The clock stands still, so the refused ones aren't due again and three requests mean one for
  // each message.
  expect(questions()).toHaveLength(3);
});

test('a message goes although an answer on the way is lost, and the user hears nothing of it', async () => {
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout', 'Date'] });
  services.answer(`GET ${NEXT}/status`, () => {
    // Replaces itself before it throws, so only the first request is lost and the repeated one is
    // answered.
    services.answer(`GET ${NEXT}/status`, { has_lock: true, status: 'done' });
    throw new TypeError('Failed to fetch');
  });
  changeShown(FINISHED);
  queue('One');
  await settle();
  await vi.advanceTimersByTimeAsync(500);
  await settle();
  expect(questions()).toEqual([`${NEXT} One`]);
  expect(services.notices).toEqual([]);
});

test('a message that takes several tries to begin is one task of the history', async () => {
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout', 'Date'] });
  services.answer(`GET ${NEXT}/status`, () => ({ has_lock: false, status: 'done' }));
  services.answer('POST /chat', () => refusal('Too busy', 503));
  changeShown(FINISHED);
  const id = queue('One');
  await settle();
  vi.advanceTimersByTime(1000);
  await settle();
  expect(questions()).toHaveLength(2);
  // Both tries run under the queued id, and the second finds the entry that the first has made.
  // Removing the message then has just that one to delete.
  expect(services.requestsTo('POST /api/v1/chat/history')).toHaveLength(1);
  services.answer(`DELETE /projects/${PROJECT}/follow-ups/${id}`, { request_id: id, content: '' });
  await removeQueuedMessage(PROJECT, id);
  expect(services.requestsTo('DELETE /api/v1/chat/history/1')).toHaveLength(1);
});

test('a message that agents remove leaves no trace of an earlier try in the history', async () => {
  const stream = await services.begin();
  const taskId = queue('One');
  await saveTaskRecord({
    taskId,
    projectId: PROJECT,
    createdAt: 1,
    question: 'One',
    attaches: [],
    answers: [],
    isWaiting: true,
    historyId: '5',
  });
  await stream.send('remove_task', { project_id: PROJECT, task_id: taskId });
  expect(waiting()).toEqual([]);
  expect(services.requestsTo('DELETE /api/v1/chat/history/5')).toHaveLength(1);
});

// Releasing a message changes the store, which makes the sender look again. Without a pause after
// finding the unknown run, it would ask for the runs in an endless circle.
test('a run whose task can not be shown holds the queue back without a storm of requests', async () => {
  services.answer('GET /runs', () => ({
    runs: [{ run_id: 'r2', project_id: PROJECT, status: 'running', updated_at: 1, version: 1 }],
  }));
  await services.loseSessionStream();
  changeShown(FINISHED);
  queue('One');
  for (let turn = 0; turn < 9; turn += 1) await settle();
  expect(questions()).toEqual([]);
  expect(services.requestsTo('GET /runs').length).toBeLessThan(9);
});

test('a message that must be rephrased leaves the queue, and the user is told', async () => {
  const detail = {
    interaction_type: 'continuation_clarification',
    code: 'continuation_outcome_unknown',
    message: 'Say whether the mail was sent.',
  };
  services.answer(`POST ${NEXT}`, () => refusal(detail, 409));
  changeShown(FINISHED);
  queue('One');
  await settle();
  // Repeating the same words would bring the same answer, so unlike a 503 this refusal isn't
  // retried. The task stays visible, with the question as a request for input rather than as a
  // failure.
  expect(waiting()).toEqual([]);
  expect(services.notices).toEqual([detail.message]);
  expect(services.task().messages).toMatchObject([
    { content: 'One' },
    { content: `Input required: ${detail.message}` },
  ]);
});

test('"Send now" ends the running task once, however often it is clicked', async () => {
  const prioritized = /send-now$/;
  changeShown({ status: 'running', messages: [userMessage('Write a report')] });
  queue('One');
  const second = queue('Two');
  services.answer(`POST /projects/${PROJECT}/follow-ups/${second}/send-now`, () =>
    Response.json({ request_id: second, content: 'Two' }),
  );
  // Both clicks reach the backend as a priority, but the running task must be skipped once: a
  // second skip could hit the message's own task.
  await Promise.all([sendQueuedNow(PROJECT, second), sendQueuedNow(PROJECT, second)]);
  expect(services.asked.filter(({ path }) => prioritized.test(path))).toHaveLength(2);
  expect(services.requestsTo(`POST ${SKIP}`)).toHaveLength(1);
  changeShown(FINISHED);
  await settle();
  expect(questions()).toEqual([`${NEXT} Two`]);
  expect(waiting()).toEqual(['One']);
});

test('"Send now" ends the running task while the user looks at an earlier one', async () => {
  changeShown({ status: 'running', messages: [userMessage('Write a report')] });
  const { create, updateTask } = services.chat.getState();
  // The active task is finished now, while the first one still runs. Judging by the active task
  // alone would skip nothing.
  updateTask(create('earlier'), FINISHED);
  const taskId = queue('One');
  services.answer(`POST /projects/${PROJECT}/follow-ups/${taskId}/send-now`, () =>
    Response.json({ request_id: taskId, content: 'One' }),
  );
  expect(await sendQueuedNow(PROJECT, taskId)).toBe(true);
  expect(services.requestsTo(`POST ${SKIP}`)).toHaveLength(1);
});

test('a removed message is cancelled where it came from, and stays when that fails', async () => {
  reportExecutionsToCloud();
  changeShown({ status: 'running' });
  const own = queue('One');
  const scheduled = queue('Two', { executionId: 'e1' });
  const cancel = `DELETE /projects/${PROJECT}/follow-ups/${own}` as const;
  services.answer(cancel, () => refusal('No', 500));
  // The backend is asked first, and its failure reaches the caller. Were the message dropped
  // beforehand, it would vanish here while the backend still had it.
  await expect(removeQueuedMessage(PROJECT, own)).rejects.toThrow('No');
  expect(waiting()).toEqual(['One', 'Two']);

  services.answer(cancel, () => ({ request_id: own, content: 'One' }));
  await removeQueuedMessage(PROJECT, own);
  await removeQueuedMessage(PROJECT, scheduled);
  expect(waiting()).toEqual([]);
  expect(services.requestsTo('PUT /api/v1/execution/e1')[0]?.body).toEqual({
    status: 'cancelled',
    error_message: 'Task was removed from queue by user.',
  });
});
