/*
 * Runs the functions that end, delete, open and list sessions against prepared backend answers.
 * Before each test the stores are reduced to one project p in Space s, with the project tab in
 * front, and the usual requests are set to succeed. A test then replaces single answers to make a
 * step fail or wait. What happened is read from the requests sent, the collected toast texts, and
 * the tab and metadata left in the stores.
 */
import { beforeEach, expect, test, vi } from 'vitest';
import { authStore } from '#page/foundation/account/auth-store.ts';
import { getSpaceStore, spaceStore } from '#page/foundation/spaces/space-store.ts';
import { getPageTabStore } from '#page/foundation/tabs/page-tab-store.ts';
import { toast } from '#page/kit/components/toaster.tsx';
import type { ChatTask } from '#page/run-engine/chat/index.ts';
import { reopenSession } from '#page/run-engine/control/end-session.ts';
import { deleteSpace } from '#page/run-engine/control/index.ts';
import { getProjectStore, projectStore } from '#page/run-engine/projects/index.ts';
import {
  heldAnswer,
  type RequestName,
  type Services,
  startServices,
} from '#page/testing/services.ts';
import { changeDraft } from '../drafts/session-drafts.ts';
import { deleteAndLeaveSession, endAndLeaveSession } from './leave-session.ts';
import { openSession } from './open-session.ts';
import { isListedSession } from './session-content.ts';

const GROUPED = 'GET /api/v1/chat/histories/grouped/{projectId}';
const SAVE = 'PATCH /api/v1/spaces/s/projects/p';
const STOP = 'PUT /task/p/take-control';
const LOST = () => {
  throw new Error('lost');
};

/**
 * Hoisted code runs before the imports are evaluated, so modules that look for desktopIpc while
 * loading find the stub.
 */
const invoke = vi.hoisted(() => {
  const asked = vi.fn(async (..._call: unknown[]) => {});
  vi.stubGlobal('desktopIpc', { invoke: asked, on() {}, off() {} });
  return asked;
});

let services: Services;
let notices: string[];

beforeEach(() => {
  for (const method of ['log', 'warn', 'error'] as const) {
    vi.spyOn(console, method).mockImplementation(() => {});
  }
  notices = [];
  // The hoisted mock is shared by all tests, so calls of an earlier test would otherwise count in
  // the next.
  invoke.mockClear();
  authStore.setState({ email: 'u@example.test' });
  // The kind goes in front of the text, so one list shows both what was said and how often.
  // Comparing the whole list also rules out a second notice.
  for (const kind of ['success', 'error'] as const) {
    vi.spyOn(toast, kind).mockImplementation((text) => notices.push(`${kind}: ${text}`));
  }
  services = startServices();
  // The two ids lead to different deletions: 7 to the history request, t to the task's files on
  // the desktop.
  services.answer(GROUPED, () => ({ tasks: [{ id: 7, task_id: 't' }] }));
  services.answer('DELETE /chat/p', {});
  services.answer('DELETE /api/v1/chat/history/7', {});
  // Sends the saved fields back over the defaults: a body with status 'archived' is answered with
  // 'archived', one without a status with 'active'.
  services.answer(SAVE, ({ body }) => ({ id: 'p', status: 'active', ...(body as object) }));
  services.answer(STOP, () => ({}));
  projectStore.setState({ projects: {}, activeProjectId: null });
  spaceStore.setState({ projectsBySpaceId: {}, projectIdIndex: {} });
  getProjectStore().createProject({ id: 'p', name: 'Tea', spaceId: 's' });
  getPageTabStore().setActiveWorkspaceTab('project');
});

/**
 * Does nothing if the project has no chat store, so it has to come before a test empties the
 * projects.
 */
function setTask(task: Partial<ChatTask>, projectId = 'p'): void {
  const chat = getProjectStore().getActiveChatStore(projectId)?.getState();
  chat?.updateTask(chat.activeTaskId ?? '', task);
}

const meta = () => spaceStore.getState().getProjectMeta('p');

// The columns are the case, the request that fails, the start of the only notice, and whether the
// session is still listed. Saving to the cloud decides: if that fails the session stays, while
// later failures at most change the notice.
test.each<[string, RequestName | null, string, boolean]>([
  ['all is gone', null, 'success: Delete session', false],
  ['a history stays', 'DELETE /api/v1/chat/history/7', 'error: The session is deleted, but', false],
  ['the history is out of reach', GROUPED, 'error: The session is deleted, but', false],
  ['the backend is out of reach', 'DELETE /chat/p', 'success: Delete session', false],
  ['the cloud keeps the session', SAVE, 'error: Failed to delete session', true],
])('deleting a session when %s', async (_, failing, notice, isListed) => {
  if (failing) services.answer(failing, LOST);
  await deleteAndLeaveSession('p');
  // If the save fails, it must be the only request, so nothing may be deleted before it succeeds.
  // If the grouped history can't be read, the task id t is unknown from there, so the deletion of
  // files isn't demanded.
  const deleted = ['delete-task-files', 'u@example.test', 't', 'p'];
  // A session that stays keeps everything.
  if (isListed) expect(services.names).toEqual([SAVE]);
  else if (failing !== GROUPED) expect(invoke.mock.calls).toContainEqual(deleted);
  expect(notices).toEqual([expect.stringContaining(notice)]);
  expect(meta() !== null && meta() !== undefined).toBe(isListed);
  expect(getPageTabStore().activeWorkspaceTab).toBe(isListed ? 'project' : 'workforce');
});

test('a session is deleted even if the first answer gets lost', async () => {
  let asked = 0;
  services.answer(SAVE, () => {
    asked += 1;
    // fetch reports a network failure as a TypeError. The plain Error of LOST differs: after it,
    // the table above expects a single save.
    if (asked === 1) throw new TypeError('Failed to fetch');
    return { id: 'p', status: 'archived' };
  });
  await deleteAndLeaveSession('p');
  expect(notices).toEqual(['success: Delete session']);
});

test('a user who is elsewhere when a session is deleted stays there', async () => {
  // With no active project and another tab in front, leaving must not switch to 'workforce', as it
  // does for a user who is in the session.
  getProjectStore().setActiveProject(null);
  getPageTabStore().setActiveWorkspaceTab('new-project');
  await deleteAndLeaveSession('p');
  expect(getPageTabStore().activeWorkspaceTab).toBe('new-project');
});

test.each<[string, Partial<ChatTask>]>([
  ['runs', { status: 'running' }],
  ['waits for its plan to be confirmed', { isPending: true }],
  // It may have left programs running.
  ['is done', { status: 'finished' }],
])('a session is stopped when it is ended or deleted while its task %s', async (_, task) => {
  setTask(task);
  await endAndLeaveSession('p');
  expect(services.requestsTo(STOP)).toHaveLength(1);
  expect(meta()?.metadata).toMatchObject({ status: 'completed' });
  expect(notices).toEqual(['success: Session ended successfully']);
  // The same state is set again, so that deleting meets the task as ending did. The second stop
  // shows that a session already marked as completed is still stopped.
  setTask(task);
  await deleteAndLeaveSession('p');
  expect(services.requestsTo(STOP)).toHaveLength(2);
});

test('a run that started before the page was loaded is stopped too', async () => {
  // Without projects there is no task state to consult, and the stop must be sent all the same.
  projectStore.setState({ projects: {} });
  await endAndLeaveSession('p');
  expect(services.requestsTo(STOP)).toHaveLength(1);
});

// The columns are the case, the answer to the stop, the expected requests in order, and an
// optional answer in place of the list of sessions. In the last row that list is an error, so
// neither a stop nor a deletion may go out.
test.each([
  ['goes with its sessions once they are stopped', {}, [STOP, 'DELETE /api/v1/spaces/s']],
  ["stays while agents in it can't be stopped", { code: 13, text: 'No' }, [STOP]],
  ['stays while nobody knows who works in it', {}, [], { code: 1, text: 'No' }],
])('a deleted Space %s', async (_, answer, expected, sessions?: object) => {
  getSpaceStore().upsertSpaces([{ id: 's', name: 'Plans', status: 'active' } as never], 's');
  services.answer(STOP, answer);
  services.answer(
    'GET /api/v1/spaces/s/projects',
    (sessions ?? [{ id: 'p', space_id: 's', status: 'active' }]) as never,
  );
  services.answer('DELETE /api/v1/spaces/s', {});
  setTask({ status: 'running' });
  // The deletion may reject where the Space stays. The test judges what is left, so the rejection
  // is swallowed.
  await deleteSpace('s').catch(() => {});
  const isGone = expected.length === 2;
  // Other requests, such as the one for the list, are filtered out. What remains must have the
  // stop before the deletion.
  expect(services.names.filter((name) => [STOP, 'DELETE /api/v1/spaces/s'].includes(name))).toEqual(
    expected,
  );
  expect('p' in getProjectStore().projects).toBe(!isGone);
  expect('s' in getSpaceStore().spaces).toBe(!isGone);
});

test("a session that couldn't be ended stays open", async () => {
  services.answer(SAVE, LOST);
  await endAndLeaveSession('p');
  expect(notices).toEqual(['error: Failed to end session']);
  expect(meta()?.metadata).toMatchObject({ status: 'active' });
  expect(getPageTabStore().activeWorkspaceTab).toBe('project');
});

test.each([
  ['end', endAndLeaveSession],
  ['delete', deleteAndLeaveSession],
])('while a session takes long to %s, the user can go on elsewhere', async (_, leave) => {
  const slow = heldAnswer();
  services.answer(SAVE, () => slow.promise);
  const leaving = leave('p');
  // Waiting until the save is out makes sure that the user moves on during it, not before it.
  await vi.waitFor(() => expect(services.requestsTo(SAVE)).toHaveLength(1));
  getPageTabStore().setActiveWorkspaceTab('triggers');
  slow.give({ id: 'p', status: 'active' });
  await leaving;
  expect(getPageTabStore().activeWorkspaceTab).toBe('triggers');
});

test('whoever takes a session up again while the cloud is slow to end it stays in it', async () => {
  const slow = heldAnswer();
  const saved: unknown[] = [];
  services.answer(SAVE, async ({ body = {} }) => {
    const { status } = body.metadata as { status: string };
    // Only the ending is held up. As a status is noted after the wait, two overlapping saves would
    // give 'active', 'completed'. The expected reverse order means that the reopening is saved
    // after the ending, and so has the last word.
    if (status === 'completed') await slow.promise;
    saved.push(status);
    return { id: 'p', status: 'active' };
  });
  const ending = endAndLeaveSession('p');
  await vi.waitFor(() => expect(services.requestsTo(SAVE)).toHaveLength(1));
  reopenSession('p');
  slow.give({});
  await ending;
  // Nothing returns the promise of the second save to the test, so it is polled for.
  await vi.waitFor(() => expect(saved).toEqual(['completed', 'active']));
  expect(meta()?.metadata).toMatchObject({ status: 'active' });
  expect(getPageTabStore().activeWorkspaceTab).toBe('project');
  expect(notices).toEqual([]);
});

test.each([
  ['ended', endAndLeaveSession],
  ['deleted', deleteAndLeaveSession],
])('the next user does not hear of a session that was %s', async (_, leave) => {
  const slow = heldAnswer();
  services.answer(SAVE, () => slow.promise);
  const leaving = leave('p');
  await vi.waitFor(() => expect(services.requestsTo(SAVE)).toHaveLength(1));
  // Stands for a change of user while the save is under way. The answer still arrives, but its
  // notice belongs to the earlier user.
  authStore.setState(({ sessionNumber }) => ({ sessionNumber: sessionNumber + 1 }));
  slow.give({ id: 'p', status: 'active' });
  await leaving;
  expect(notices).toEqual([]);
});

test("a session is shown at once, and doesn't interrupt a user who has moved on", async () => {
  const slow = heldAnswer();
  services.answer('GET /api/v1/chat/histories/grouped/q', () => slow.promise);
  services.answer('GET /api/v1/chat/histories/grouped/empty', () => ({
    project_id: 'empty',
    tasks: [],
  }));
  for (const id of ['q', 'empty']) getProjectStore().createProject({ id, name: id, spaceId: 's' });
  // As after a restart: listed, but not loaded.
  projectStore.setState({ projects: {} });

  // Not awaited, because the project and the tab must change before the history has arrived.
  const opened = openSession('q');
  expect(getProjectStore().activeProjectId).toBe('q');
  expect(getPageTabStore().activeWorkspaceTab).toBe('project');
  getPageTabStore().setActiveWorkspaceTab('workforce');
  slow.give({ project_id: 'q', tasks: [] });
  await opened;
  expect(getPageTabStore().activeWorkspaceTab).toBe('workforce');

  // This time the user waits in the session, so finding it empty leads to the start page.
  await openSession('empty');
  expect(getPageTabStore().activeWorkspaceTab).toBe('new-project');

  // After a reload. Only the session's own composer shows it.
  projectStore.setState({ projects: {} });
  // An unsent draft is enough to keep an empty session open.
  changeDraft('empty', { text: 'Half a thought' });
  await openSession('empty');
  expect(getPageTabStore().activeWorkspaceTab).toBe('project');
});

// The placeholder names don't get a session listed, whatever their case or surrounding spaces: '
// new space ' is hidden. Messages do, even under 'New Project', while a display name of blanks
// doesn't.
test.each([
  ['Tea', {}, false, true],
  ['New Project', {}, false, false],
  [' new space ', {}, false, false],
  ['', { historyId: 'h' }, false, true],
  ['New Project', { historyDisplayName: ' ' }, false, false],
  ['New Project', {}, true, true],
])('%j with %j and messages: %s is listed: %s', (name, metadata, hasMessages, isListed) => {
  // Messages are set in the chat store, not in the metadata passed on below.
  setTask({ hasMessages });
  const project = meta();
  expect(project && isListedSession({ ...project, name, metadata })).toBe(isListed);
});
