import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { PROJECT, type RunServices, startRunServices } from '#page/testing/runs.ts';
import { heldAnswer, refusal, settle } from '#page/testing/services.ts';
import { continueTask, pauseTask } from './pause-task.ts';
import { forceStop, stopSession, stopTask } from './stop-task.ts';

const REQUEST = `PUT /task/${PROJECT}/take-control`;
let services: RunServices;

let taskId: string;

beforeEach(async () => {
  for (const method of ['log', 'error'] as const) {
    vi.spyOn(console, method).mockImplementation(() => {});
  }
  // Only `Date` is faked, so real timeouts still fire. The clock must be set before the task
  // begins, because its `taskTime` is taken from it.
  vi.useFakeTimers({ toFake: ['Date'], now: 4000 });
  services = startRunServices();
  const stream = await services.begin();
  await stream.send('todo_state', { todos: [] });
  taskId = services.chat.getState().activeTaskId ?? '';
  vi.setSystemTime(10_000);
});

afterEach(() => {
  vi.useRealTimers();
  return services.stop();
});

/**
 * The default id is read at each call, so it is the task of the current `beforeEach`. A test that
 * has started another task must pass that one's id.
 */
const control = (action: 'pause' | 'resume', id = taskId) =>
  (action === 'pause' ? pauseTask : continueTask)({
    chat: services.chat,
    projectId: PROJECT,
    taskId: id,
  });

test('the clock stands still while the user has the task', async () => {
  await control('pause');
  vi.setSystemTime(13_000);
  // The 6000 ms are 10,000 - 4000, the work done up to the pause; the 3000 ms since then don't
  // count.
  expect(services.task()).toMatchObject({ status: 'pause', taskTime: 0, elapsed: 6000 });
  // Paused already, it has not worked since.
  await control('pause');
  // Steps that were on their way change nothing.
  await services.lastStream().send('notice', { notice: 'Noted' });
  expect(services.task()).toMatchObject({ status: 'pause', elapsed: 6000 });
  await control('resume');
  // Resuming moves the start instead of keeping a sum: 13,000 - 6000 = 7000, so the time since
  // `taskTime` is again just the time worked.
  expect(services.task()).toMatchObject({ status: 'running', taskTime: 7000, elapsed: 0 });
  expect(services.requestsTo(REQUEST).map(({ body }) => body?.action)).toEqual([
    'pause',
    'pause',
    'resume',
  ]);
  await expect(control('pause', 'gone')).rejects.toThrow();
});

test('a failed pause is undone, unless the task has ended meanwhile', async () => {
  services.answer(REQUEST, () => refusal('No', 500));
  await expect(control('pause')).rejects.toThrow('No');
  expect(services.task()).toMatchObject({ status: 'running', taskTime: 4000, elapsed: 0 });

  // The expectation is attached before the stream goes on, so that the rejection has a handler
  // whenever it comes. The `end` step arrives while the pause is under way, and undoing the pause
  // must not set the task back to `running`.
  const refused = expect(control('pause')).rejects.toThrow('No');
  await services.lastStream().send('end', 'Done');
  await refused;
  expect(services.task().status).toBe('finished');
});

/** Lets the time pass until the lost request was repeated as often as it may be. */
async function untilSettled(request: Promise<unknown>): Promise<boolean> {
  vi.useFakeTimers({ toFake: ['Date', 'setTimeout'], now: 10_000 });
  // Turning the outcome into a boolean right away also handles a rejection that occurs while the
  // timers are being run.
  const end = request.then(
    () => true,
    () => false,
  );
  // Each round first lets the current attempt fail, which sets the timer for the next one, and
  // then fires that timer without a real wait.
  for (let pauses = 0; pauses < 4; pauses += 1) {
    await settle();
    await vi.runAllTimersAsync();
  }
  return end;
}

const loseAnswer = (): never => {
  throw new TypeError('Failed to fetch');
};

test.each([
  ['pause', 'paused', 'pause'],
  ['pause', 'running', 'running'],
  ['resume', 'running', 'running'],
  ['resume', 'paused', 'pause'],
] as const)(
  'when no answer to "%s" arrives, the task is shown as the backend has it: %s',
  async (action, status, shown) => {
    // The task has to be paused while the backend still answers, so this comes before the answers
    // are lost.
    if (action === 'resume') await control('pause');
    services.answer(REQUEST, loseAnswer);
    services.answer('GET /runs', { runs: [{ run_id: taskId, status: 'running' }] });
    services.answer(`GET /chat/${PROJECT}/status`, { has_lock: true, status });
    // The action counts as done when the backend's state matches it, even though no answer came:
    // `pause` with `paused`, or `resume` with `running`. In the other two cases the promise is
    // rejected.
    const isDone = (action === 'pause') === (status === 'paused');
    expect(await untilSettled(control(action))).toBe(isDone);
    expect(services.task().status).toBe(shown);
  },
);

test.each([
  ['it has arrived', 'cancelled', 1],
  ['it has not', 'running', 2],
])(
  'stopping a task never stops the next one when the answer is lost: %s',
  async (_, status, requests) => {
    const skip = `POST /chat/${PROJECT}/skip-task` as const;
    // The handler replaces itself before it fails, so only the first answer is lost and a repeated
    // request succeeds.
    services.answer(skip, () => {
      services.answer(skip, {});
      return loseAnswer();
    });
    // The next task is running in both cases, so a repeated skip could hit it. Whether to repeat
    // must depend on this task's own entry: `cancelled` leaves it at one request, `running` leads
    // to a second.
    const next = { run_id: 'next', status: 'running' };
    services.answer('GET /runs', { runs: [next, { run_id: taskId, status }] });
    expect(await untilSettled(stopTask({ projectId: PROJECT, taskId, chat: services.chat }))).toBe(
      true,
    );
    expect(services.requestsTo(skip)).toHaveLength(requests);
  },
);

test('a session is stopped while the user looks at an earlier task', async () => {
  const { create, updateTask } = services.chat.getState();
  updateTask(create('earlier'), { status: 'finished' });
  await stopSession(PROJECT);
  expect(services.requestsTo(REQUEST).map(({ body }) => body?.action)).toEqual(['stop']);
  expect(services.task(taskId).status).toBe('finished');

  await services.begin();
  const laterId = services.chat.getState().activeTaskId ?? '';
  // The task just begun is active, so the earlier one is put back in view to show that `forceStop`
  // also searches all tasks of the chat.
  services.chat.getState().setActiveTaskId('earlier');
  await forceStop(PROJECT);
  expect(services.task(laterId).status).toBe('finished');
});

test('a session is stopped while its agents ask something before they begin', async () => {
  await services.lastStream().send('end', 'Done');
  await services.begin();
  const question = { interaction_id: 'i1', interaction_type: 'question', question: 'Which tea?' };
  await services.lastStream().send('ask', { ...question, agent: 'coordinator_agent' });
  // Neither the status nor `isPending` marks this task as being at work. `stopSession` finds it
  // only through its `activeAsk`.
  expect(services.task()).toMatchObject({ status: 'pending', isPending: false });
  await stopSession(PROJECT);
  expect(services.task().status).toBe('finished');
});

test('a task that is still being prepared never reaches the backend', async () => {
  await services.lastStream().send('end', 'Done');
  const key = heldAnswer();
  services.answer('GET /api/v1/user/key', () => key.promise);
  services.answer(REQUEST, () => refusal('This session has no open task', 404));
  // Not awaited yet, because it can't finish before the key is given. Until then the task is
  // pending without an open stream, so `stopSession` ends it first and accepts the 404.
  const starting = services.chat.getState().startTask('', { projectId: PROJECT, question: 'More' });
  await settle();
  await stopSession(PROJECT);
  key.give({ value: 'key' });
  await starting;
  // The one request belongs to the task from `beforeEach`.
  expect(services.requestsTo('POST /chat')).toHaveLength(1);
  expect(services.task().status).toBe('finished');
});

test('a task whose request hangs can be stopped, and is not sent again', async () => {
  await services.lastStream().send('end', 'Done');
  const hanging = heldAnswer();
  services.answer('POST /chat', () => hanging.promise);
  services.answer(`POST /chat/${PROJECT}/skip-task`, () => refusal('No open task', 404));
  await services.chat.getState().startTask('', { projectId: PROJECT, question: 'More' });
  await settle();
  const id = services.chat.getState().activeTaskId ?? '';
  expect(services.task()).toMatchObject({ status: 'pending', isPending: true });
  await stopTask({ projectId: PROJECT, taskId: id, chat: services.chat });
  expect(services.task()).toMatchObject({ status: 'finished', durableRunStatus: 'stopped' });
  // The late answer must neither revive the stopped task nor cause another request; the two
  // counted are the one from `beforeEach` and the one that hung.
  hanging.give({});
  await settle();
  expect(services.requestsTo('POST /chat')).toHaveLength(2);
  expect(services.task().messages).toHaveLength(1);
});

test('a task that is paused before its first step can go on', async () => {
  await services.lastStream().send('end', 'Done');
  const stream = await services.begin();
  await stream.send('confirmed', {});
  const id = services.chat.getState().activeTaskId ?? '';
  vi.setSystemTime(12_000);
  await control('pause', id);
  expect(services.task()).toMatchObject({ status: 'pause', isPending: false });
  await control('resume', id);
  // Resuming returns the task to the phase it was paused in, not to `running`, since no step has
  // arrived yet.
  expect(services.task()).toMatchObject({ status: 'pending', isPending: true });
});
