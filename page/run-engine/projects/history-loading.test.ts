import { beforeEach, expect, test, vi } from 'vitest';
import type { GroupedHistoryProject } from '#api/cloud.ts';
import { authStore } from '#page/foundation/account/auth-store.ts';
import { clearCachedUserData } from '#page/foundation/account/user-caches.ts';
import { heldAnswer, type Services, startServices } from '#page/testing/services.ts';
import type { ChatStore, TaskReplay } from '../chat/chat-state.ts';
import { taskStreams } from '../chat/stream/task-streams.ts';
import { agentMessage, userMessage } from '../chat/task/task.ts';
import { openProjectFromHistory } from './open-from-history.ts';
import type { ProjectCacheEntry } from './project-cache.ts';
import { getProjectStore, startProjects } from './project-store.ts';

/**
 * Vitest moves vi.mock calls above the imports, so what their factories use has to be created
 * through vi.hoisted.
 */
const { cache, replays } = vi.hoisted(() => ({
  cache: new Map<string, ProjectCacheEntry>(),
  replays: vi.fn<(taskId: string, replay: TaskReplay) => unknown>(),
}));

// There is no indexed database here; the browser's tests try the real one.
vi.mock('./project-cache.ts', async (original) => ({
  ...(await original<object>()),
  readProjectCache: async (key: string) => cache.get(key),
  discardProjectCache: async (key: string) => void cache.delete(key),
  writeProjectCache: async (key: string, entry: ProjectCacheEntry) => void cache.set(key, entry),
  clearProjectCache: async () => cache.clear(),
}));
vi.mock('../chat/playback/replay-task.ts', () => ({
  // The task exists before replays is awaited, so one that is held or fails there stays in the
  // chat without messages. The subtask is left running on purpose: only the cloud's record can
  // then turn it into a completed one.
  async replayTask(chat: ChatStore, taskId: string, replay: TaskReplay) {
    const { create, updateTask } = chat.getState();
    create(taskId, 'replay');
    const messages = [userMessage(replay.question), agentMessage(`Answer of ${taskId}`)];
    await replays(taskId, replay);
    updateTask(taskId, {
      messages,
      status: 'finished',
      taskInfo: [{ id: 's', content: 'Look', status: 'running' }],
    });
  },
}));

const GROUPED = 'GET /api/v1/chat/histories/grouped/p';
let services: Services;

const day = (number: number) => `2026-01-0${number}T00:00:00Z`;

/** The newest first, as the cloud lists them. */
function history(...tasks: object[]) {
  // Each task is a day older than the one before it: index 0 gets 9 January and id 1, index 1 gets
  // 8 January and id 2. Fields given by the test come last and win. The date helper takes a single
  // digit, so nine tasks are the limit.
  return {
    project_id: 'p',
    space_id: 's',
    project_name: 'Notes',
    last_prompt: 'Compare',
    latest_task_date: day(9),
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

const TWO_TASKS = history({ task_id: 'new' }, { task_id: 'old' });
const hydrate = () => getProjectStore().hydrateProjectFromCloudHistory('p');
const chat = () => getProjectStore().getActiveChatStore('p')?.getState();
const taskIds = () => Object.keys(chat()?.tasks ?? {});
const replayed = () => replays.mock.calls.map(([taskId, { source }]) => [taskId, source]);
/**
 * The store may have no entry for the session, which counts as complete.
 */
const isIncomplete = () => getProjectStore().historyLoadIncompleteProjectIds.p ?? false;

/** The page is loaded again: only what was saved remains. */
function restartPage() {
  // The cache map is left alone, and mockClear forgets the calls but keeps the behaviour that a
  // test gave to replays.
  getProjectStore().removeProject('p');
  replays.mockClear();
  openSession();
}

function openSession() {
  getProjectStore().upsertProjectsFromServer([
    {
      id: 'p',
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
  // Hydration requires the session to be the active one by default, and would otherwise ignore the
  // load.
  getProjectStore().setActiveProject('p');
}

startProjects();

beforeEach(() => {
  for (const level of ['log', 'warn', 'error'] as const) {
    vi.spyOn(console, level).mockReturnValue();
  }
  services = startServices();
  authStore.setState({ user_id: 7 });
  clearCachedUserData(7);
  // Unlike mockClear, this also drops the implementation set by the previous test.
  replays.mockReset();
  services.answer('GET /runs', () => ({ runs: [] }));
  services.answer(GROUPED, () => TWO_TASKS);
  openSession();
});

test('a session is built from the cloud, and from what was saved the next time', async () => {
  await hydrate();
  expect(taskIds()).toEqual(['old', 'new']);
  expect(chat()?.activeTaskId).toBe('new');
  // The playback left this subtask running; polishFromHistory closed it because the cloud has the
  // task as completed.
  expect(chat()?.tasks.new?.taskInfo[0]?.status).toBe('completed');
  expect(getProjectStore().navLeadByProjectId.p).toEqual({ kind: 'finished' });
  // One request is enough, because the load carries the task records along and polishing needn't
  // fetch them again.
  expect(services.requestsTo(GROUPED)).toHaveLength(1);

  restartPage();
  await hydrate();
  expect(replays).not.toHaveBeenCalled();
  expect(taskIds()).toEqual(['old', 'new']);
  expect(isIncomplete()).toBe(false);

  // It is open and whole: there is nothing to ask for.
  await hydrate();
  // The second request was made after the restart, to learn how new the cloud's tasks are before
  // the cache is used. The third hydrate returns before asking.
  expect(services.requestsTo(GROUPED)).toHaveLength(2);
});

// Each case changes one thing between saving and reading: the cloud's latest time, the journal, or
// the saved tasks themselves. Any of them must lead to a new playback.
test.each<[string, () => void]>([
  [
    'the cloud has a newer task',
    () => services.answer(GROUPED, () => history({ task_id: 'new', updated_at: '2026-02-01' })),
  ],
  [
    'this computer ran something since',
    () => services.answer('GET /runs', () => ({ runs: [{ run_id: 'old', updated_at: 5 }] })),
  ],
  [
    'a saved task has lost its answer',
    () => {
      // The map hands out the very object that was stored, so editing it in place changes what the
      // next read finds.
      for (const { tasks } of cache.values()) if (tasks.old) tasks.old.taskState.messages = [];
    },
  ],
])('what was saved is not used when %s', async (_, change) => {
  await hydrate();
  restartPage();
  change();
  await hydrate();
  expect(replays).toHaveBeenCalled();
});

test('runs of this computer come from its journal, and those that go on are followed', async () => {
  const times = { created_at: 100, updated_at: 160 };
  services.answer('GET /runs', () => ({
    runs: [
      { run_id: 'old', status: 'completed', ...times },
      { run_id: 'new', status: 'running', total_attempt_elapsed_ms: 5, ...times },
    ],
  }));
  replays.mockImplementation((taskId) => {
    if (taskId === 'new') expect(chat()?.tasks.new).toMatchObject({ durableRunStatus: 'running' });
  });
  await hydrate();
  expect(replays.mock.calls.map(([, replay]) => replay)).toMatchObject([
    { source: 'local_durable', detachAfterCatchUp: false, question: 'Question 1' },
    { source: 'local_durable', detachAfterCatchUp: true, question: 'Question 0' },
  ]);
  // No elapsed time was given for this run, so it follows from its times: 160 - 100 = 60 seconds,
  // or 60_000 milliseconds.
  expect(chat()?.tasks.old).toMatchObject({ durableRunStatus: 'completed', elapsed: 60_000 });
  // Saved now, it would show as running for ever.
  expect(cache.size).toBe(0);
});

test('whoever goes on to another session meanwhile finds it untouched', async () => {
  // Holds the playback of b, the second task in order of time, so that the user can leave in the
  // middle of the load.
  const second = heldAnswer();
  services.answer(GROUPED, () => history({ task_id: 'c' }, { task_id: 'b' }, { task_id: 'a' }));
  replays.mockImplementation((taskId) => taskId === 'b' && second.promise);
  const loading = hydrate();
  await vi.waitFor(() => expect(replays).toHaveBeenCalledTimes(2));
  expect(getProjectStore().historyLoadingProjectIds.p).toBe(true);
  getProjectStore().createProject({ id: 'other', name: 'Other' });
  // Kept to compare by identity below: even an equal copy would mean that the load had written to
  // the other session.
  const other = getProjectStore().projects.other;
  second.give({});
  await loading;

  // The check before each task stops the loop, so c is never started. The session remains marked
  // incomplete, and nothing is cached.
  expect(replayed().map(([taskId]) => taskId)).toEqual(['a', 'b']);
  expect(getProjectStore().activeProjectId).toBe('other');
  expect(getProjectStore().projects.other).toBe(other);
  expect([isIncomplete(), cache.size]).toEqual([true, 0]);

  // Back again, it is loaded whole.
  getProjectStore().setActiveProject('p');
  await hydrate();
  expect(taskIds()).toEqual(['a', 'b', 'c']);
  expect(isIncomplete()).toBe(false);
});

test('what the user begins while earlier tasks are coming stays in view, after them', async () => {
  replays.mockImplementation((taskId) => {
    if (taskId === 'old') getProjectStore().appendInitChatStore('p', 'begun');
  });
  await hydrate();
  // The new task was added before the second playback, so the chat held old, begun, new until the
  // load put its own tasks first.
  expect(taskIds()).toEqual(['old', 'new', 'begun']);
  expect(chat()?.activeTaskId).toBe('begun');
});

test('a session picked from the history opens with its own record on the cloud', async () => {
  getProjectStore().createProject({ id: 'p', name: 'new project' });
  // Checked at the moment of navigation: the tasks are already there when the page changes.
  const navigate = vi.fn(() => expect(taskIds()).toEqual(['old', 'new']));
  await openProjectFromHistory(TWO_TASKS as GroupedHistoryProject, navigate);
  expect(navigate).toHaveBeenCalledWith('/');
  // The newest task comes first in the cloud's list and has id 1, which becomes the history id of
  // the session.
  expect(getProjectStore().getHistoryId('p')).toBe('1');
});

test('a playback that still feeds the old chat ends before the session is built anew', async () => {
  await hydrate();
  const store = getProjectStore().getActiveChatStore('p');
  if (!store) throw new Error('no chat');
  const [playback, run] = [new AbortController(), new AbortController()];
  taskStreams.set('old', { controller: playback, live: false, store });
  taskStreams.set('new', { controller: run, live: true, store });
  // Without this mark the session counts as whole, and hydrate would return without rebuilding it.
  getProjectStore().setHistoryLoadIncomplete('p', true);
  await hydrate();
  expect([playback.signal.aborted, run.signal.aborted]).toEqual([true, false]);

  // The user's own end of it all ends the run's stream too.
  taskStreams.set('new', {
    controller: run,
    live: true,
    store: getProjectStore().getActiveChatStore('p') ?? store,
  });
  getProjectStore().removeProject('p');
  expect(run.signal.aborted).toBe(true);
});

test.each([
  ['an ended task', 2],
  ['an ended task that the cloud still counts as ongoing', 1],
])('%s that the user stopped shows as stopped', async (_, status) => {
  // The summary decides, whatever the status says, which is why both statuses must give the same
  // result.
  const summary = '<summary>Task stopped</summary>By the user.';
  services.answer(GROUPED, () => history({ task_id: 'new', status, summary }));
  await hydrate();
  expect(chat()?.tasks.new?.durableRunStatus).toBe('stopped');
});

test('without any history, or any cloud, the session has an empty task', async () => {
  services.answer(GROUPED, () => history());
  await hydrate();
  expect(taskIds()).toHaveLength(1);
  restartPage();
  services.answer(GROUPED, () => {
    throw new Error('down');
  });
  // A failed request still gives the user an empty task, but marks the session incomplete, so that
  // the later hydrate asks again and replaces it.
  await hydrate();
  expect(taskIds()).toHaveLength(1);

  // The next look finds what the cloud could not give.
  services.answer(GROUPED, () => history({ task_id: 'new' }));
  await hydrate();
  expect(taskIds()).toEqual(['new']);
});

test('a task that can not be played back leaves the session incomplete', async () => {
  replays.mockImplementation((taskId) => {
    if (taskId === 'old') throw new Error('gone');
  });
  await hydrate();
  // One failure doesn't end the loop: new is still played back, but the session is neither
  // complete nor cached.
  expect([isIncomplete(), cache.size]).toEqual([true, 0]);
  expect(chat()?.tasks.new?.status).toBe('finished');
});

test('tasks of another device join an open session without disturbing it', async () => {
  const { updateProject, appendInitChatStore } = getProjectStore();
  appendInitChatStore('p', 'here');
  // This mark selects merging over rebuilding, which would have dropped the task that is already
  // here.
  updateProject('p', { metadata: { remoteHistoryHydrationPending: true } });
  await hydrate();
  expect(taskIds()).toEqual(['old', 'new', 'here']);
  expect(chat()?.activeTaskId).toBe('here');
  expect(getProjectStore().projects.p?.metadata.remoteHistoryHydrationPending).toBe(false);
});

test('the next user finds neither sessions nor saved tasks', async () => {
  const grouped = heldAnswer();
  await hydrate();
  // The session has to be without a chat again, or hydrate would return before sending the request
  // that is held here.
  restartPage();
  services.answer(GROUPED, () => grouped.promise);
  const loading = hydrate();
  clearCachedUserData(7);
  authStore.setState({ user_id: 8 });
  // The answer arrives after the change of user and must be dropped before it touches the store.
  grouped.give(TWO_TASKS);
  await loading;
  expect(getProjectStore()).toMatchObject({ projects: {}, navLeadByProjectId: {} });
  expect(cache.size).toBe(0);
});
