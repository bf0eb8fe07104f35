/*
 * Tests how a session's history is loaded, against simulated services: the cloud's grouped list
 * and playback streams, and the runs and journals of the local backend. A test registers answers,
 * calls hydrate and then reads the chat out of the project store. An answer registered later
 * replaces the earlier one for the same request, so a service can change midway. restartPage
 * discards the project held in memory, so tasks found after it come from saved records or from the
 * services.
 */
import { afterEach, beforeEach, expect, onTestFinished, test, vi } from 'vitest';
import type { StepName } from '#api/run-stream.ts';
import { authStore } from '#page/foundation/account/auth-store.ts';
import { clearCachedUserData } from '#page/foundation/account/clear-user-data.ts';
import { eventStream, type Happening, journalOf, mirrored } from '#page/testing/journal.ts';
import { PROJECT, type RunServices, startRunServices } from '#page/testing/runs.ts';
import { heldAnswer, refusal, type SentRequest, settle } from '#page/testing/services.ts';
import { beginTask } from '../chat/task/recorded-tasks.ts';
import { saveTaskRecord } from '../chat/transcript/task-records.ts';
import { answerQuestion, findOpenAsk, pauseTask } from '../control/index.ts';
import { unloadTasksAbove } from './old-tasks.ts';
import { getProjectStore, startProjects } from './project-store.ts';

const GROUPED = `GET /api/v1/chat/histories/grouped/${PROJECT}` as const;
const PLAYBACK = 'GET /api/v1/chat/steps/playback/{taskId}';
let services: RunServices;

/**
 * Takes one digit, because the zero before it is fixed: day(9) gives 2026-01-09T00:00:00Z.
 */
const day = (number: number) => `2026-01-0${number}T00:00:00Z`;

/** The newest first, as the cloud lists them. */
function history(...tasks: object[]) {
  // The task's own fields are spread last and so win over the defaults. Without them, index 0 gets
  // id 1 and 9 January, and index 1 gets id 2 and 8 January.
  return {
    project_id: PROJECT,
    project_name: 'Notes',
    tasks: tasks.map((task, index) => ({
      id: index + 1,
      question: `Question ${index}`,
      status: 2,
      summary: null,
      created_at: day(9 - index),
      updated_at: day(9 - index),
      ...task,
    })),
  };
}

/**
 * Listed newest first, whereas the chat holds its tasks oldest first, so the tests expect 'old'
 * before 'new'.
 */
const TWO_TASKS = history({ task_id: 'new' }, { task_id: 'old' });
const hydrate = () => getProjectStore().hydrateProjectFromCloudHistory(PROJECT);
const chat = () => getProjectStore().getActiveChatStore(PROJECT)?.getState();
/**
 * Keys such as these keep their insertion order, so comparing the list also checks the order of
 * the tasks.
 */
const taskIds = () => Object.keys(chat()?.tasks ?? {});
const contents = (id: string) => chat()?.tasks[id]?.messages.map(({ content }) => content);
const isIncomplete = () => getProjectStore().historyLoadIncompleteProjectIds[PROJECT] ?? false;

/** The page is loaded again: only what was written down remains. */
function restartPage() {
  getProjectStore().removeProject(PROJECT);
  getProjectStore().upsertProjectsFromServer([
    {
      id: PROJECT,
      user_id: 7,
      space_id: 's',
      name: 'Notes',
      description: null,
      mode: 'workforce',
      workdir_mode: null,
      status: 'active',
      created_at: day(1),
      updated_at: day(1),
      metadata: {},
    },
  ]);
  // hydrateProjectFromCloudHistory returns early for a project that is not the active one, unless
  // told otherwise.
  getProjectStore().setActiveProject(PROJECT);
}

const eventsOf = (runId: string, happenings: Happening[]) =>
  journalOf(runId, happenings).map((event) => ({ ...event, project_id: PROJECT }));

/** What this computer's backend has written down. */
function keepJournals(journals: Record<string, { status: string; happenings: Happening[] }>) {
  services.answer('GET /runs', () => ({
    runs: Object.entries(journals).map(([run_id, { status, happenings }]) => ({
      run_id,
      project_id: PROJECT,
      status,
      version: happenings.length,
      created_at: 1,
      updated_at: 1,
    })),
  }));
  for (const [runId, { happenings }] of Object.entries(journals)) {
    services.answer(`GET /runs/${runId}/events`, ({ query }) => {
      // The sequence already read serves as an index. With three happenings and after_sequence 1,
      // the last two are returned and next_sequence is 3.
      const after = Number(query.after_sequence);
      const events = eventsOf(runId, happenings).slice(after);
      return { run_id: runId, events, has_more: false, next_sequence: after + events.length };
    });
  }
}

function playBack({ path }: SentRequest) {
  // The id is read from the requested path, so this one answer serves all tasks, and 'Answer of
  // old' proves which playback was used.
  const [, taskId] = /playback\/(\w+)/.exec(path) ?? [];
  const step = { step: 'end', data: { message: `Answer of ${taskId}` }, timestamp: 1 };
  return eventStream(`data: ${JSON.stringify(step)}\n\n`, { ends: true });
}

startProjects();

beforeEach(() => {
  services = startRunServices();
  // Saved task records outlast restartPage, so without this a task of one test could turn up in
  // the next.
  clearCachedUserData(7);
  services.answer(GROUPED, () => TWO_TASKS);
  services.answer(PLAYBACK, playBack);
  restartPage();
});

afterEach(() => services.stop());

test('after a reload a task reads as before, whatever was in it', async () => {
  // Pipes also occur in the plan's summary, the ask and the answer, so text cut at one of them
  // would show when the messages are compared.
  const question = 'cat a.txt | grep foo';
  const attaches = [{ fileName: 'a.txt', filePath: '/a.txt' }];
  getProjectStore().appendInitChatStore(PROJECT);
  await chat()?.startTask('any', { projectId: PROJECT, question, attaches });
  await settle();
  // Read back from the chat instead of assuming 'any', since preserveTaskId is not passed here as
  // it is in other tests.
  const taskId = chat()?.activeTaskId ?? '';
  const ask = { interaction_id: 'i', interaction_type: 'question', question: 'Which | one?' };
  const steps: [StepName, Record<string, unknown>][] = [
    ['confirmed', { question }],
    ['create_agent', { agent_id: 'w', agent_name: 'developer_agent', tools: [] }],
    ['to_sub_tasks', { summary_task: 'Notes|All', sub_tasks: [{ id: 's1', content: 'Look' }] }],
    ['assign_task', { assignee_id: 'w', task_id: 's1', content: 'Look', state: 'running' }],
    ['task_state', { task_id: 's1', state: 'FAILED', result: 'No file', failure_count: 3 }],
    ['ask', ask],
  ];
  for (const [step, data] of steps) await services.lastStream().send(step, data);
  const task = () => chat()?.tasks[taskId];
  const open = task() && findOpenAsk(task() as NonNullable<ReturnType<typeof task>>);
  if (!open) throw new Error('No question is open');
  await answerQuestion(PROJECT, taskId, open, 'a | b');
  const store = getProjectStore().getActiveChatStore(PROJECT);
  if (store) await pauseTask({ projectId: PROJECT, taskId, chat: store });
  // The task as it was before the restart. Later calls of task() look it up in the chat of that
  // moment.
  const before = task();

  // The journal holds the six steps but neither the answer nor the pause, and its run still counts
  // as running. Both must therefore come from what the page itself saved.
  keepJournals({
    [taskId]: { status: 'running', happenings: steps.map(([step, data]) => mirrored(step, data)) },
  });
  services.answer(GROUPED, () => history({ task_id: taskId, question, id: 1 }));
  restartPage();
  await hydrate();
  expect(task()?.messages).toEqual(before?.messages);
  expect(task()?.messages[0]).toMatchObject({ content: question, attaches });
  expect(task()).toMatchObject({ status: 'pause', activeAsk: '' });
  expect(task()?.taskRunning[0]?.status).toBe('failed');
  // Nothing was done a second time.
  expect(services.requestsTo('POST /api/v1/chat/history')).toHaveLength(1);
  expect(services.requestsTo(`GET /runs/${taskId}/events`)).toHaveLength(1);
});

test('what the journals lack comes from the cloud, and is asked for once', async () => {
  await hydrate();
  expect(taskIds()).toEqual(['old', 'new']);
  expect(contents('new')).toEqual(['Question 0', 'Answer of new']);
  expect(chat()?.activeTaskId).toBe('new');
  expect(getProjectStore().navLeadByProjectId[PROJECT]).toEqual({ kind: 'finished' });
  // The chat exists, is not marked incomplete and has nothing pending, so this second call returns
  // before asking any service.
  await hydrate();
  expect(services.requestsTo(GROUPED)).toHaveLength(1);
});

test('a journal that can not be read is replaced by what the cloud has', async () => {
  keepJournals({ new: { status: 'failed', happenings: [mirrored('end', {})] } });
  // Must follow keepJournals, whose own answer for this path it replaces.
  services.answer('GET /runs/new/events', () => refusal('Broken', 500));
  await hydrate();
  expect(contents('new')).toEqual(['Question 0', 'Answer of new']);
  expect(isIncomplete()).toBe(false);
});

test('a run that goes on is followed', async () => {
  keepJournals({
    new: { status: 'running', happenings: [mirrored('agent_end', { content: 'Begun' })] },
  });
  await hydrate();
  expect(contents('new')).toEqual(['Question 0', 'Begun']);
  // Gives the page time to open the run's stream, which lastStream looks up below.
  await settle();
  // The blank event takes the position of 'Begun', which was read from the journal already, so the
  // end event gets the next one.
  const [, end] = eventsOf('new', [{ event_type: '' }, mirrored('end', { message: 'Done' })]);
  await services
    .lastStream('/runs/new/stream')
    .write(
      `event: run_event\ndata: ${JSON.stringify(end)}\n\nevent: replay_caught_up\ndata: {}\n\n`,
    );
  expect(contents('new')).toEqual(['Question 0', 'Begun', 'Done']);
});

test('a session keeps the name of its first task, whichever is read first', async () => {
  const named = (project_name: string) => [mirrored('project_metadata', { project_name })];
  keepJournals({
    first: { status: 'running', happenings: named('Notes') },
    last: { status: 'running', happenings: named('Prices') },
  });
  const slow = heldAnswer();
  // The standing answer is fetched before it is replaced, so that the delayed one can still call
  // it.
  const events = services.replyTo('GET /runs/first/events');
  services.answer('GET /runs/first/events', async (request) => {
    await slow.promise;
    return events(request) as object;
  });
  const record = { projectId: PROJECT, question: 'Q', attaches: [], answers: [] };
  await saveTaskRecord({ ...record, taskId: 'first', createdAt: 1, done: ['name'] });
  await saveTaskRecord({ ...record, taskId: 'last', createdAt: 2 });
  const loading = hydrate();
  await settle();
  // The journal of 'first' is released only now, after settle has given that of 'last' time to be
  // read. createdAt makes 'first' the earlier task, so 'Prices' must not win although it can
  // arrive sooner.
  slow.give({});
  await loading;
  expect(getProjectStore().getProjectById(PROJECT)?.name).toBe('Notes');
});

test('a session that can take no more knows why when it is opened', async () => {
  const happenings = [mirrored('context_too_long', { current_length: 2, max_length: 1 })];
  keepJournals({ new: { status: 'running', happenings } });
  await hydrate();
  expect(chat()?.tasks.new?.contextLengths).toEqual({ current: 2, max: 1 });
});

test('a run at work is shown even if the cloud does not list its task', async () => {
  const payload = { content: 'Go', display_attachments: [{ file_name: 'way.txt' }] };
  const happenings: Happening[] = [{ event_type: 'user.message', payload }];
  // Both runs have the same journal and neither is in the cloud's list. The running one is shown,
  // while the completed one counts as deleted.
  keepJournals({
    unlisted: { status: 'running', happenings },
    deleted: { status: 'completed', happenings },
  });
  await hydrate();
  expect(taskIds()).toEqual(['unlisted', 'old', 'new']);
  expect(contents('unlisted')).toEqual(['Go']);
  // The journal's display_attachments with file_name become attaches with fileName on the message.
  expect(chat()?.tasks.unlisted?.messages[0]?.attaches).toMatchObject([{ fileName: 'way.txt' }]);
});

test('the plan of a run that the cloud does not list can be started', async () => {
  const sub_tasks = [{ id: 's1', content: 'Look' }];
  const happenings = [mirrored('to_sub_tasks', { summary_task: '', sub_tasks })];
  // The cloud's list has no entry for this id, so the plan that is confirmed below can come only
  // from the journal.
  keepJournals({ unlisted: { status: 'running', happenings } });
  await hydrate();
  await chat()?.handleConfirmTask(PROJECT, 'unlisted');
  expect(services.requestsTo('POST /task/{projectId}/start')).toHaveLength(1);
  expect(chat()?.tasks.unlisted?.status).toBe('running');
});

test('without the cloud the computer shows what it knows, and the rest when the cloud is back', async () => {
  // Only these two timers are faked, because retryLater waits with setTimeout.
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] });
  const happenings: Happening[] = [
    { event_type: 'user.message', payload: { content: 'a | b' } },
    mirrored('end', { message: 'Done' }),
  ];
  keepJournals({ new: { status: 'completed', happenings } });
  services.answer(GROUPED, () => {
    // fetch rejects with a TypeError when the network fails, unlike a refusal, which is an answer.
    throw new TypeError('Failed to fetch');
  });
  await hydrate();
  // The completed run is shown here because there is no list whose silence could mean that it was
  // deleted.
  expect([taskIds(), contents('new'), isIncomplete()]).toEqual([['new'], ['a | b', 'Done'], true]);
  services.answer(GROUPED, () => TWO_TASKS);
  // The first pause of a retry is 2000 ms, after which the session is opened again without any
  // call from the test.
  await vi.advanceTimersByTimeAsync(2000);
  vi.useRealTimers();
  await settle();
  expect([taskIds(), isIncomplete()]).toEqual([['old', 'new'], false]);
});

// The three ways to fail differ for the loader: a refusal, an answer whose code reports an error,
// and a 404, which fill otherwise takes as the sign of a session without tasks.
test.each([
  ['away', () => refusal(503)],
  ['busy', () => ({ code: 1, text: 'Busy' })],
  ['being replaced', () => refusal('Not found', 404)],
])('tasks that only the cloud has outlast an opening while it is %s', async (_, answer) => {
  await hydrate();
  // The second opening gets neither the list nor a playback. The third shows that this left
  // nothing behind that keeps 'old' from being played back.
  restartPage();
  services.answer(GROUPED, answer);
  services.answer(PLAYBACK, () => refusal(503));
  await hydrate();
  restartPage();
  services.answer(GROUPED, () => TWO_TASKS);
  services.answer(PLAYBACK, playBack);
  await hydrate();
  expect([contents('old')?.at(-1), isIncomplete()]).toEqual(['Answer of old', false]);
});

// The historyId '1' matches the id that history gives to its first task. In the other case the
// record has no historyId and the cloud's list is empty.
test.each([
  ['that the cloud has taken', { historyId: '1' }],
  ['that nobody has taken', {}],
])('a task %s, and that the user stopped before it began, stays as it was', async (_, taken) => {
  const store = getProjectStore().appendInitChatStore(PROJECT)?.chatStore;
  if (!store) throw new Error('no chat');
  const record = { taskId: 'new', projectId: PROJECT, question: 'Q', attaches: [], answers: [] };
  await beginTask(store, { ...record, ...taken, createdAt: Date.now(), stoppedAt: Date.now() });
  services.answer(GROUPED, () => history(...('historyId' in taken ? [{ task_id: 'new' }] : [])));
  // The playback reports an error, yet the session must count as complete and show just the
  // question, because the record says that the task was stopped.
  services.answer(PLAYBACK, () => eventStream('data: {"error": "none"}\n\n', { ends: true }));
  restartPage();
  await hydrate();
  expect([contents('new'), isIncomplete()]).toEqual([['Q'], false]);
});

test('what an earlier version has not sent is posted, and a deleted task stays away', async () => {
  const record = { projectId: PROJECT, question: 'Q', attaches: [], answers: [], createdAt: 1 };
  const store = getProjectStore().appendInitChatStore(PROJECT)?.chatStore;
  if (!store) throw new Error('no chat');
  // This record has no historyId and still carries a change, so it is posted. The one below has a
  // historyId but is absent from the list, which here means that it was deleted.
  const unsaved = { change: { summary: 'Done' } };
  await beginTask(store, { ...record, taskId: 'unsaved', unsaved });
  await beginTask(store, { ...record, taskId: 'deleted', historyId: '5' });
  restartPage();
  await hydrate();
  expect(taskIds()).toEqual(['unsaved', 'old', 'new']);
  await settle();
  expect(services.requestsTo('POST /api/v1/chat/history').map(({ body }) => body?.task_id)).toEqual(
    ['unsaved'],
  );
});

test('a task that the cloud has lost stays, unlike one that it names as deleted', async () => {
  const record = { projectId: PROJECT, question: 'Q', attaches: [], answers: [], createdAt: 1 };
  await saveTaskRecord({ ...record, taskId: 'lost', historyId: '5' });
  await saveTaskRecord({ ...record, taskId: 'deleted', historyId: '6' });
  // With deleted_task_ids in the answer, absence from the list is no longer taken as deletion:
  // 'lost' stays although it has a historyId, and 'deleted' goes because it is named.
  services.answer(GROUPED, () => ({ ...TWO_TASKS, deleted_task_ids: ['deleted'] }));
  await hydrate();
  expect(taskIds()).toEqual(['lost', 'old', 'new']);
  expect(contents('lost')).toEqual(['Q', 'Answer of lost']);
});

test('a first message that only this computer knows is shown once the backend is back', async () => {
  services.answer(GROUPED, () => history());
  services.answer('GET /runs', () => {
    throw new TypeError('Failed to fetch');
  });
  const message = { question: 'Go', attaches: [], answers: [], createdAt: Date.now() };
  await saveTaskRecord({ taskId: 'first', projectId: PROJECT, ...message });
  await hydrate();
  // The cloud's list is empty, but the first saved task is not among the chat's tasks, so fill
  // does not take the session for new. The mark also lets the second hydrate go ahead instead of
  // returning early.
  expect(isIncomplete()).toBe(true);
  // Makes GET /runs answer again, with an empty list.
  keepJournals({});
  await hydrate();
  expect(contents('first')).toEqual(['Go']);
});

test('a message that still waits after a failed try is not a task yet', async () => {
  const message = { question: 'Later', attaches: [], answers: [], createdAt: 1 };
  // The cloud lists this task and the record has a historyId, yet isWaiting decides: the record
  // goes to the project's queue and not into the chat.
  const tried = { historyId: '1', isWaiting: true };
  await saveTaskRecord({ taskId: 'new', projectId: PROJECT, ...message, ...tried });
  await hydrate();
  expect(taskIds()).toEqual(['old']);
  expect(getProjectStore().projects[PROJECT]?.queuedMessages).toMatchObject([{ task_id: 'new' }]);
});

test('a session that the user goes to meanwhile stays untouched', async () => {
  const grouped = heldAnswer();
  services.answer(GROUPED, () => grouped.promise);
  const loading = hydrate();
  // Lets the load reach the held request, so that the user leaves in the middle of it.
  await settle();
  expect(getProjectStore().historyLoadingProjectIds[PROJECT]).toBe(true);
  getProjectStore().createProject({ id: 'other', name: 'Other' });
  const other = getProjectStore().projects.other;
  grouped.give(TWO_TASKS);
  await loading;
  expect(getProjectStore().activeProjectId).toBe('other');
  // Compares identity, so even replacing the other project by an equal copy would fail.
  expect(getProjectStore().projects.other).toBe(other);
  getProjectStore().removeProject('other');
});

test('what the user begins while earlier tasks are coming stays in view, after them', async () => {
  const grouped = heldAnswer();
  services.answer(GROUPED, () => grouped.promise);
  const loading = hydrate();
  await settle();
  // Begun after fill noted which tasks existed, so it does not count as one that the user was
  // looking at before.
  await chat()?.startTask('begun', { projectId: PROJECT, question: 'Go', preserveTaskId: true });
  grouped.give(TWO_TASKS);
  await loading;
  expect(taskIds()).toEqual(['old', 'new', 'begun']);
  // showNewest picks the last task with messages. That is 'begun', because the loaded tasks were
  // placed before it.
  expect(chat()?.activeTaskId).toBe('begun');
});

test('a session opens with its own record on the cloud', async () => {
  services.answer(GROUPED, TWO_TASKS);
  await hydrate();
  expect(taskIds()).toEqual(['old', 'new']);
  // The id of the first task in the list, which is the newest, turned into a string by
  // takeHistory.
  expect(getProjectStore().projects[PROJECT]?.metadata.historyId).toBe('1');
});

test.each([
  ['an ended task', 2],
  ['an ended task that the cloud still counts as ongoing', 1],
])('%s that the user stopped shows as stopped', async (_, status) => {
  // The playback is empty and the status differs between the two cases, so the stop can be
  // recognized by this summary alone.
  const summary = '<summary>Task stopped</summary>By the user.';
  services.answer(PLAYBACK, () => eventStream('', { ends: true }));
  services.answer(GROUPED, () => history({ task_id: 'new', status, summary }));
  await hydrate();
  expect(chat()?.tasks.new?.durableRunStatus).toBe('stopped');
});

test('without any history the session has an empty task', async () => {
  services.answer(GROUPED, () => history());
  await hydrate();
  // An empty list and no saved first task make the session new. It gets one empty task and is not
  // marked incomplete, so no retry is planned.
  expect([taskIds().length, isIncomplete()]).toEqual([1, false]);
});

test('a task that can not be played back says so, and leaves the session incomplete', async () => {
  // Only 'old' gets an error. The stream of 'new' ends without a step, which does not count as a
  // failure: that task shows as finished.
  services.answer(PLAYBACK, ({ path }) =>
    eventStream(path.includes('old') ? 'data: {"error": "gone"}\n\n' : '', { ends: true }),
  );
  await hydrate();
  expect(isIncomplete()).toBe(true);
  expect(contents('old')?.at(-1)).toMatch(/^Unable to replay this legacy task/);
  expect(chat()?.tasks.new?.status).toBe('finished');
});

test('tasks of another device join an open session without disturbing it', async () => {
  getProjectStore().appendInitChatStore(PROJECT);
  await chat()?.startTask('here', { projectId: PROJECT, question: 'Go', preserveTaskId: true });
  // Without this flag hydrate would return early, since the session already has a chat that is not
  // incomplete.
  getProjectStore().updateProject(PROJECT, { metadata: { remoteHistoryHydrationPending: true } });
  await hydrate();
  expect(taskIds()).toEqual(['old', 'new', 'here']);
  // Unlike a task begun during the load, 'here' existed before it and has messages, so showNewest
  // leaves it active.
  expect(chat()?.activeTaskId).toBe('here');
  const { metadata } = getProjectStore().projects[PROJECT] ?? {};
  // Cleared after the load, so that the next opening does not ask for the same history again.
  expect(metadata?.remoteHistoryHydrationPending).toBe(false);
});

test('the next user finds no sessions', async () => {
  const grouped = heldAnswer();
  services.answer(GROUPED, () => grouped.promise);
  const loading = hydrate();
  await settle();
  // The user changes while the list is still held. When fill resumes, isWanted is false and
  // nothing of the answer is written to the store.
  clearCachedUserData(7);
  authStore.setState({ user_id: 8 });
  grouped.give(TWO_TASKS);
  await loading;
  expect(getProjectStore()).toMatchObject({ projects: {}, navLeadByProjectId: {} });
});

test('of a long session the newest tasks load, and others when they are wanted', async () => {
  const ids = Array.from({ length: 60 }, (_, index) => `t${index}`);
  // One minute apart, so that all 60 tasks have distinct times in ascending order, from 00:00 for
  // t0 to 00:59 for t59.
  const created_at = (index: number) => new Date(Date.UTC(2026, 0, 1, 0, index)).toISOString();
  const tasks = ids.map((task_id, index) => ({ task_id, created_at: created_at(index) }));
  services.answer(GROUPED, () => history(...tasks.toReversed()));
  // A task whose run is still at work is loaded however old it is, so t3 appears beside the newest
  // twenty.
  keepJournals({ t3: { status: 'running', happenings: [mirrored('notice', { notice: 'On' })] } });
  await hydrate();
  // The chat holds t3 and t40 to t59. Older tasks that are merely not loaded do not make the
  // session incomplete.
  expect([taskIds(), isIncomplete()]).toEqual([['t3', ...ids.slice(-20)], false]);
  expect(chat()?.activeTaskId).toBe('t59');

  const { loadOlderTasks } = getProjectStore();
  // The calls run one after another for a session. By the time the second starts, t9 is no longer
  // among the older tasks, so it is not requested twice.
  await Promise.all([loadOlderTasks(PROJECT, ['t9', 't10']), loadOlderTasks(PROJECT, ['t9'])]);
  expect(taskIds().slice(0, 3)).toEqual(['t3', 't9', 't10']);
  expect(contents('t9')?.at(-1)).toBe('Answer of t9');
  expect(services.requestsTo('GET /api/v1/chat/steps/playback/t9')).toHaveLength(1);

  // Once the user is at the end again, these make room, and can still be looked at.
  await loadOlderTasks(PROJECT, ids.slice(20, 40));
  // Before this the chat holds t3, t9, t10 and t20 to t59. Afterwards t3, whose run goes on, and
  // the newest twenty are left.
  unloadTasksAbove(PROJECT);
  expect(taskIds()).toEqual(['t3', ...ids.slice(-20)]);
  await loadOlderTasks(PROJECT, ['t9']);
  expect(contents('t9')?.at(-1)).toBe('Answer of t9');
});

test('while the backend lists no runs, a session asks for its history once per pause', async () => {
  const ids = Array.from({ length: 60 }, (_, index) => ({ task_id: `t${59 - index}` }));
  services.answer(GROUPED, () => history(...ids));
  await hydrate();
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] });
  // Registered at once, so that real timers return even if an expectation below fails.
  onTestFinished(() => void vi.useRealTimers());
  vi.spyOn(console, 'error').mockReturnValue();
  // The session itself was loaded before this, so it is the loading of older tasks that fails and
  // plans a retry.
  services.answer('GET /runs', () => refusal('Broken'));
  const { loadOlderTasks } = getProjectStore();
  const asked = () => services.requestsTo(GROUPED).length;
  const before = asked();
  // As the top of the list does whenever it is drawn again.
  for (const pause of [2000, 4000, 8000]) {
    const known = asked();
    // Both calls fail, but the second finds a retry due already and plans no other.
    await Promise.all([loadOlderTasks(PROJECT, ['t9']), loadOlderTasks(PROJECT, ['t8'])]);
    // Stops one millisecond short of the pause, to show that the request comes neither early nor
    // directly from the calls above.
    await vi.advanceTimersByTimeAsync(pause - 1);
    expect(asked()).toBe(known);
    await vi.advanceTimersByTimeAsync(1);
  }
  // One request after each pause of 2, 4 and 8 seconds. The pause grows because the retry is kept
  // with the chat until a load succeeds.
  expect(asked() - before).toBe(3);
});
