/*
 * Tests the project store together with the Space store, with the services' answers supplied by
 * `startServices`. Both stores are shared by all tests, so each test starts by emptying them and
 * then sets up the sessions it needs. Many cases turn on the difference between `projects`, which
 * holds the runtimes, and `getProjectById`, which adds what the Space's list knows.
 */
import { beforeEach, expect, test, vi } from 'vitest';
import type { CloudProject, GroupedHistoryProject } from '#api/cloud.ts';
import { clearCachedUserData } from '#page/foundation/account/clear-user-data.ts';
import { runtimeProjects } from '#page/foundation/spaces/runtime-projects.ts';
import { getSpaceStore } from '#page/foundation/spaces/space-store.ts';
import { heldAnswer, settle, startServices } from '#page/testing/services.ts';
import { userMessage } from '../chat/task/task.ts';
import { getProjectStore, projectStore, startProjects } from './project-store.ts';

const SPACE = 's';

function record(id: string, more: Partial<CloudProject> = {}): CloudProject {
  return {
    id,
    user_id: 7,
    space_id: SPACE,
    name: 'Notes',
    description: null,
    mode: null,
    workdir_mode: null,
    status: 'active',
    created_at: '2026-01-01T00:00:00Z',
    updated_at: '2026-01-01T00:00:00Z',
    metadata: {},
    ...more,
  };
}

const projects = () => getProjectStore().projects;

// Runs once for the whole file, because it subscribes to stores that outlive the single test.
startProjects();

beforeEach(() => {
  for (const level of ['log', 'warn', 'error'] as const) {
    vi.spyOn(console, level).mockReturnValue();
  }
  startServices();
  // Sessions and Spaces both have to be cleared: a record left in either store would be found by
  // `getProjectById` in the next test, and many tests use the id 'p'.
  clearCachedUserData(7);
  getSpaceStore().resetForUser(null);
});

test('a session that only its Space lists is opened without a chat', () => {
  getProjectStore().upsertProjectsFromServer([record('p')]);
  // Drops the runtimes but leaves the Space's list alone, which gives a session that is listed and
  // was never opened.
  projectStore.setState({ projects: {} });
  getProjectStore().setActiveProject('p');
  expect(getProjectStore().activeProjectId).toBe('p');
  expect(projects().p).toMatchObject({ name: 'Notes', chat: null });

  // A failed lookup must not close the session that is shown.
  getProjectStore().setActiveProject('nowhere');
  expect(getProjectStore().activeProjectId).toBe('p');
});

test('a session that only its Space lists can be renamed and given a model', () => {
  getProjectStore().upsertProjectsFromServer([record('p')]);
  projectStore.setState({ projects: {} });
  // There is no runtime to change, so the action has to build one from the list and write the name
  // back to it.
  getProjectStore().updateProject('p', { name: 'Report' });
  expect(getSpaceStore().getProjectMeta('p')?.name).toBe('Report');
  const model = { modelType: 'cloud', model_platform: 'azure', model_type: 'new' } as const;
  getProjectStore().setProjectModel('p', model);
  expect(getProjectStore().getProjectModel('p')).toEqual(model);
});

test('a session closes when the user leaves its Space, in whatever way', () => {
  const spaces = ['s', 't'].map((id) => ({ id, name: id, userId: 7, status: 'active' }) as never);
  getSpaceStore().upsertSpaces(spaces, 's');
  getProjectStore().upsertProjectsFromServer([record('p'), record('q', { space_id: 't' })]);
  getProjectStore().setActiveProject('p');
  // The active Space goes from 's' to 't' while 'p' belongs to 's', so the listener set up by
  // `startProjects` closes it.
  getSpaceStore().setActiveSpace('t');
  expect(getProjectStore().activeProjectId).toBeNull();

  // The reverse direction: opening the session switches the Space, and that switch must not close
  // the session just opened.
  getProjectStore().setActiveProject('p');
  expect(getSpaceStore().activeSpaceId).toBe('s');
  expect(getProjectStore().activeProjectId).toBe('p');
  getSpaceStore().deleteSpace('s');
  expect(getProjectStore().activeProjectId).toBeNull();
});

// Covers a real name on one side only, two different real names, and an empty one. In the last row
// 'Project' must come from the list's record, since `betterName` returns one of its two names and
// the one here is 'Project p'.
test.each([
  ['Report', 'New Project', 'Report'],
  ['New Project', 'Report', 'Report'],
  ['Report', 'Report 2', 'Report 2'],
  ['Project p', '', 'Project'],
])('a session named "%s" here and "%s" on the cloud is "%s"', (here, there, name) => {
  getProjectStore().createProject({ id: 'p', name: here, spaceId: SPACE });
  getProjectStore().upsertProjectsFromServer([record('p', { name: there })]);
  expect(projects().p?.name).toBe(name);
});

test('an older list from the cloud does not undo what the user has changed since', async () => {
  const space = { id: SPACE, name: 'Space', userId: 7, status: 'active' } as never;
  getSpaceStore().upsertSpaces([space], SPACE);
  const selection = (model_type: string) =>
    ({ modelType: 'cloud', model_platform: 'azure', model_type }) as const;
  const old = record('p', { metadata: { modelSelection: selection('old') } });
  getProjectStore().upsertProjectsFromServer([old]);
  // Holds the list back, so that the changes below happen between the request and its answer.
  const list = heldAnswer<CloudProject[]>();
  startServices({
    [`GET /api/v1/spaces/${SPACE}/projects`]: () => list.promise as never,
    'GET /api/v1/chat/histories/grouped': { projects: [] },
  });
  const syncing = getSpaceStore().syncProjectsFromServer(SPACE);
  await settle();
  getProjectStore().setProjectModel('p', selection('new'));
  getProjectStore().updateProject('p', { name: 'For Kim' });
  // The answer still says 'Notes' and 'old', the values from before both changes.
  list.give([old]);
  await syncing;
  expect(getProjectStore().getProjectModel('p')?.model_type).toBe('new');
  expect(getProjectStore().getProjectById('p')?.name).toBe('For Kim');
});

test('one chat takes every task of a session', () => {
  const { createProject, createChatStore, appendInitChatStore } = getProjectStore();
  createProject({ id: 'p', name: 'Notes' });
  const first = projects().p?.chat;
  expect(createChatStore('p')).toBe(first);
  // The session starts with one task. The first call adds 'second' and the repeat finds it, which
  // makes 2.
  appendInitChatStore('p', 'second');
  appendInitChatStore('p', 'second');
  expect(Object.keys(first?.getState().tasks ?? {})).toHaveLength(2);
  expect(appendInitChatStore('nowhere')).toBeNull();
});

test('what the page made on its own goes unless somebody used it', () => {
  const { createProject, addQueuedMessage, cleanupAutoCreatedEmptyProjects } = getProjectStore();
  // The description has to be exactly this text: `createProject` derives the
  // `autoCreatedPlaceholder` mark from it.
  const make = (id: string, metadata = {}) =>
    createProject({ id, name: 'new project', description: 'Auto-created project', metadata });
  make('empty');
  make('synced', { serverSynced: true });
  make('spoken');
  const chat = getProjectStore().getActiveChatStore('spoken')?.getState();
  // One message is enough of a trace for the session to stay, even though its task is still
  // pending.
  chat?.updateTask(chat.activeTaskId ?? '', { messages: [userMessage('Hello')] });
  make('queued');
  const message = { task_id: 'm', content: 'Hello', timestamp: 0, attaches: [] };
  addQueuedMessage('queued', message);
  createProject({ id: 'named', name: 'Report' });
  cleanupAutoCreatedEmptyProjects();
  // Only 'empty' goes. The others keep the order in which they were created, because removing a
  // key doesn't reorder the rest.
  expect(Object.keys(projects())).toEqual(['synced', 'spoken', 'queued', 'named']);
});

test('a session stays the same record until something about it changes', () => {
  const { upsertProjectsFromServer, getProjectById, updateProject } = getProjectStore();
  upsertProjectsFromServer([record('p', { metadata: { createdFrom: 'home' } })]);
  const before = getProjectById('p');
  // Identity matters, not just equal content: a selector that returned a new object each time
  // would make its component render again on every change of the store.
  expect(getProjectById('p')).toBe(before);
  // Changes one metadata key and expects `createdFrom` to remain beside it.
  updateProject('p', { name: 'Report', metadata: { status: 'completed' } });
  expect(getProjectById('p')).toMatchObject({
    name: 'Report',
    metadata: { status: 'completed', createdFrom: 'home' },
  });
  expect(getSpaceStore().getProjectMeta('p')?.name).toBe('Report');
});

test('leads follow open chats, and the history changes only the others', () => {
  const { createProject, upsertProjectsFromServer, setProjectNavLeads } = getProjectStore();
  createProject({ id: 'open', name: 'Report' });
  upsertProjectsFromServer([record('closed')]);
  const chat = getProjectStore().getActiveChatStore('open')?.getState();
  const taskId = chat?.activeTaskId ?? '';
  chat?.updateTask(taskId, { status: 'running', sessionMode: 'single-agent' });
  // Both are reported as finished, but 'open' has a chat with a running task, so its lead stays,
  // while 'closed' has no chat and takes the one given.
  setProjectNavLeads({ open: { kind: 'finished' }, closed: { kind: 'finished' } });
  const leads = () => getProjectStore().navLeadByProjectId;
  expect(leads()).toEqual({ open: { kind: 'running', spin: true }, closed: { kind: 'finished' } });

  // Subscribes after the leads have settled, so any call comes from the new message. Text that
  // leaves the lead as it is must not wake the store's listeners.
  const observer = vi.fn();
  const stop = projectStore.subscribe(observer);
  chat?.updateTask(taskId, { messages: [userMessage('More words')] });
  expect(observer).not.toHaveBeenCalled();
  stop();

  getProjectStore().removeProject('open');
  // The chat object outlives its session here; a late change in it must not bring the removed lead
  // back.
  chat?.updateTask(taskId, { status: 'finished' });
  expect(leads()).toEqual({ closed: { kind: 'finished' } });
});

test('a session whose newest task has failed says so, although an earlier one was stopped', async () => {
  const services = startServices({
    'GET /runs': { runs: [{ run_id: 'newest', status: 'completed', updated_at: 1 }] },
  });
  getProjectStore().upsertProjectsFromServer([record('p')]);
  // One task counts as ongoing although the newest has failed. `showHistoryStatus` leaves such a
  // session out of those it watches.
  const history = { project_id: 'p', total_ongoing_tasks: 1, latest_task_failed: true };
  runtimeProjects()?.showHistoryStatus([history as GroupedHistoryProject]);
  // Gives a request that shouldn't be made the time to show up in `services.names`.
  await settle();
  expect(getProjectStore().navLeadByProjectId.p).toEqual({ kind: 'error' });
  expect(services.names).toEqual([]);
});
