/*
 * Tests what happens to the first message of a new session: where the session may write, which
 * user and Space it belongs to, where the user ends up, and where the text goes after a refusal.
 * The stores are the program's own and outlive each test, while the services are replaced by
 * prepared answers. Many tests hold back one answer, act while the start is waiting for it, then
 * release it and await the start. That order matters, because the checks are about what was
 * changed in between.
 */
import { beforeEach, expect, onTestFinished, test, vi } from 'vitest';
import type { CloudSpace } from '#api/cloud.ts';
import { authStore, getAuthStore } from '#page/foundation/account/auth-store.ts';
import { freshSpaceState } from '#page/foundation/spaces/space-state.ts';
import { getSpaceStore, spaceStore } from '#page/foundation/spaces/space-store.ts';
import { getPageTabStore } from '#page/foundation/tabs/page-tab-store.ts';
import { sessionsThatBegin } from '#page/run-engine/chat/index.ts';
import { getProjectStore, projectStore, startProjects } from '#page/run-engine/projects/index.ts';
import { memoryStorage } from '#page/testing/memory-storage.ts';
import { startRunServices } from '#page/testing/runs.ts';
import { heldAnswer, refusal, startServices } from '#page/testing/services.ts';
import { getDraft } from '../drafts/session-drafts.ts';
import { changeStartDraft, getStartDraft } from '../drafts/start-draft.ts';
import { startSession } from './start-session.ts';

/** Takes everything. */
vi.mock('idb', () => {
  // Reads find nothing, even after a write, so no test sees what another has stored.
  const store = { get: async () => undefined, put: async () => {} };
  const disk = { transaction: () => ({ store, done: Promise.resolve() }), getAll: async () => [] };
  return { openDB: async () => disk };
});

/**
 * Has just a few of a Space's fields. The cast to never lets it pass wherever a full record is
 * expected.
 */
const spaceOf = (id: string) =>
  ({ id, name: '', sourceType: 'blank', status: 'active', rootPath: null }) as never;

beforeEach(() => {
  for (const level of ['log', 'warn', 'error'] as const) vi.spyOn(console, level).mockReturnValue();
  authStore.setState({ user_id: 7, email: 'jo@example.com', hasModelConfigured: true });
  // Comes before the Space is added, so that Spaces from an earlier test, such as 'b', don't
  // remain.
  spaceStore.setState(freshSpaceState());
  getSpaceStore().upsertSpaces([spaceOf('a')], 'a');
});

// A scratch folder leads to direct writing, and no folder to artifacts only. If the backend is
// away, the mode is left open as null.
test.each([
  { mode: 'direct-write', folder: '/a', isBackendAway: false },
  { mode: 'artifact-only', folder: '', isBackendAway: false },
  // Until the task starts, it may be back.
  { mode: null, folder: '', isBackendAway: true },
])('a new session is told where to write: %o', async ({ mode, folder, isBackendAway }) => {
  const { requestsTo } = startServices({
    'GET /health': () => (isBackendAway ? undefined : {}),
    'POST /workspace/scratch': () => (folder ? { workspace_root: folder } : undefined),
    'POST /api/v1/spaces/a/projects': { code: 1, text: 'This is all that the test needs' },
  });
  changeStartDraft({ text: 'Write a note' });
  await startSession('single-agent');
  // The refusal with code 1 comes after this request was recorded, so its body can be checked
  // although no session begins.
  expect(requestsTo('POST /api/v1/spaces/a/projects')[0]?.body).toMatchObject({
    workdir_mode: mode,
  });
});

test('a message that is sent while the Spaces are still loading waits for them', async () => {
  // Takes away the Space that the setup has added, so there is no active one when the message is
  // sent.
  spaceStore.setState(freshSpaceState());
  const answer = heldAnswer<CloudSpace[]>();
  const { names } = startServices({
    'GET /api/v1/spaces': () => answer.promise,
    'GET /api/v1/spaces/a/projects': [],
    'POST /workspace/scratch': { workspace_root: '/a' },
    'POST /api/v1/spaces/a/projects': { code: 1, text: 'This is all that the test needs' },
  });
  changeStartDraft({ text: 'Write a note' });
  const starting = startSession('single-agent');
  // Ensures that the start has asked for the Spaces before they are given. Otherwise the test
  // could pass without any waiting.
  await vi.waitFor(() => expect(names).toContain('GET /api/v1/spaces'));
  answer.give([
    { id: 'a', name: 'Alpha', user_id: 7, source_type: 'blank', status: 'active' } as never,
  ]);
  await starting;
  expect(names).toContain('POST /api/v1/spaces/a/projects');
});

test('a message that was on its way at a log-out is not sent as the next user, and waits for its own', async () => {
  startProjects();
  // Collects the ids at each change of the store, so a project that appears for a moment and is
  // removed again is noticed too.
  const listed: string[] = [];
  projectStore.subscribe(({ projects }) => listed.push(...Object.keys(projects)));
  const answer = heldAnswer();
  const { names } = startServices({
    'POST /workspace/scratch': { workspace_root: '/a' },
    'POST /api/v1/spaces/a/projects': () => answer.promise,
  });
  // Used for both log-ins, so the user who returns has the same id as the one who wrote the
  // message.
  const jo = { token: 'jos', username: 'jo', email: 'jo@example.com', user_id: 7 };
  getAuthStore().setAuth(jo);
  changeStartDraft({ text: "Jo's secret" });
  const starting = startSession('single-agent');
  await vi.waitFor(() => expect(names).toContain('POST /api/v1/spaces/a/projects'));

  // The project's creation is still unanswered here, so the answer arrives when the next user is
  // already logged in.
  getAuthStore().logout();
  getAuthStore().setAuth({ token: 'als', username: 'al', email: 'al@example.com', user_id: 8 });
  answer.give({});
  await starting;
  expect(listed).toEqual([]);
  // The next user finds an empty composer, but the text isn't lost: it shows up again below, once
  // its writer is back, and is ready to be sent.
  expect(getStartDraft().text).toBe('');

  getAuthStore().setAuth(jo);
  expect(getStartDraft()).toMatchObject({ text: "Jo's secret", isStarting: false });
});

/** A first message whose session the cloud creates, or refuses, when the test says so. */
async function sendOnSlowCloud() {
  const services = startRunServices();
  // Registered for the test that calls this helper, so the services stop at its end even if it
  // fails.
  onTestFinished(() => services.stop());
  vi.stubGlobal('sessionStorage', memoryStorage());
  startProjects();
  getSpaceStore().upsertSpaces([spaceOf('a')], 'a');
  // Puts the user where they would wait for a new session: on its screen, with no session active
  // yet. Tests that leave this place do so after the helper returns.
  getProjectStore().setActiveProject(null);
  getPageTabStore().setActiveWorkspaceTab('new-project');
  const answer = heldAnswer();
  services.answer('POST /workspace/scratch', { workspace_root: '/a' });
  // Sends the body back as the created project, so it keeps the id that the request has chosen. A
  // refused answer makes this handler throw instead.
  services.answer('POST /api/v1/spaces/a/projects', async ({ body }) => {
    await answer.promise;
    return { ...body, status: 'active', metadata: {} };
  });
  changeStartDraft({ text: 'Water the plants' });
  const starting = startSession('single-agent');
  // Returns when the request is on its way, so whatever a test does next happens during the start.
  await vi.waitFor(() => expect(services.names).toContain('POST /api/v1/spaces/a/projects'));
  // The held answer takes the name that the services use for their own function, so that function
  // is handed out as answerTo.
  return { ...services, answer, answerTo: services.answer, starting };
}

/**
 * Compared as a whole, so a jump to another Space, tab or session is noticed alike.
 */
const whereUserIs = () => ({
  space: getSpaceStore().activeSpaceId,
  tab: getPageTabStore().activeWorkspaceTab,
  session: getProjectStore().activeProjectId,
});

test('a user who waits for their new session is taken to it, with what they have typed since', async () => {
  const { answer, starting, requestsTo } = await sendOnSlowCloud();
  changeStartDraft({ typedMeanwhile: 'And the lawn' });
  answer.give({});
  await starting;
  // The id is chosen during the start, so it has to be read from the request.
  const session = String(requestsTo('POST /chat')[0]?.body?.project_id);
  expect(whereUserIs()).toEqual({ space: 'a', tab: 'project', session });
  expect(getDraft(session).text).toBe('And the lawn');
});

test.each([
  ['another Space', () => getSpaceStore().upsertSpaces([spaceOf('b')], 'b')],
  ['another screen', () => getPageTabStore().setActiveWorkspaceTab('triggers')],
  [
    'another session',
    () => {
      getProjectStore().createProject({ id: 'other', spaceId: 'a', name: 'Other' });
      getPageTabStore().setActiveWorkspaceTab('project');
    },
  ],
])('a user who has gone to %s meanwhile stays there', async (_place, go) => {
  const { answer, starting, requestsTo } = await sendOnSlowCloud();
  go();
  // Taken after the user has moved, because this is the place that the start must leave alone.
  const before = whereUserIs();
  answer.give({});
  await starting;
  // The message is still sent, and once. Leaving cancels the move to the new session, not the
  // session.
  expect(requestsTo('POST /chat')).toHaveLength(1);
  expect(whereUserIs()).toEqual(before);
});

test.each(['workforce', 'new-project'] as const)(
  'what is typed for yet another session, asked for on the screen %s, stays in the start composer',
  async (tab) => {
    const { answer, starting, requestsTo } = await sendOnSlowCloud();
    // For 'new-project' the tab already has this value, yet asking for it again counts as wanting
    // another session. Without this call the user would be taken to the first one, as in the test
    // above that types without moving.
    getPageTabStore().setActiveWorkspaceTab(tab);
    changeStartDraft({ typedMeanwhile: 'Feed the cat' });
    answer.give({});
    await starting;
    expect(requestsTo('POST /chat')).toHaveLength(1);
    expect(whereUserIs()).toMatchObject({ tab, session: null });
    // What was typed meanwhile has become the text of the next message, and the composer is free
    // again.
    expect(getStartDraft()).toMatchObject({ text: 'Feed the cat', isStarting: false });
  },
);

test('once a session keeps its message the next can be sent, and a late refusal of the first leaves that alone', async () => {
  const { answer, answerTo, starting, requestsTo } = await sendOnSlowCloud();
  // Holds back a later step than the project's creation, so the test can also act between the two.
  const history = heldAnswer<Response>();
  answerTo('POST /api/v1/chat/history', () => history.promise);
  const begun = () => requestsTo('POST /api/v1/chat/history');
  getPageTabStore().setActiveWorkspaceTab('workforce');
  changeStartDraft({ typedMeanwhile: 'Feed the cat' });
  answer.give({});
  await vi.waitFor(() => expect(begun()).toHaveLength(1));
  // The first start hasn't finished, but its message now belongs to its session. So the composer
  // holds just the later text and can send it.
  expect(getStartDraft()).toMatchObject({ text: 'Feed the cat', isStarting: false });
  // A reload would begin it again.
  expect(sessionsThatBegin()).toEqual([begun()[0]?.body?.project_id]);

  // Replaces the answer for the second session, so that both starts are waiting at the same time.
  const next = heldAnswer<Response>();
  answerTo('POST /api/v1/spaces/a/projects', () => next.promise);
  const startingNext = startSession('single-agent');
  history.give(refusal('Too busy', 503));
  await starting;
  // The start that is still going on is the second one, so the refusal of the first must neither
  // reset it nor touch its text.
  expect(getStartDraft()).toMatchObject({ text: 'Feed the cat', isStarting: true });
  // The first message goes back to the draft of its own session, because the start composer is
  // taken by the second.
  expect(getDraft(String(begun()[0]?.body?.project_id)).text).toBe('Water the plants');
  next.give(refusal('Too busy', 503));
  await startingNext;
  expect(getStartDraft()).toMatchObject({ text: 'Feed the cat', isStarting: false });
});

test('a message that is refused late comes back before what was written since', async () => {
  const { answer, answerTo, starting, names } = await sendOnSlowCloud();
  const history = heldAnswer<Response>();
  answerTo('POST /api/v1/chat/history', () => history.promise);
  getPageTabStore().setActiveWorkspaceTab('workforce');
  answer.give({});
  await vi.waitFor(() => expect(names).toContain('POST /api/v1/chat/history'));
  // Changes the text itself and not what is typed meanwhile, because the composer is already free
  // for the next message. No second start follows, so the refused message can return to this
  // composer.
  changeStartDraft({ text: 'Feed the cat' });
  history.give(refusal('Too busy', 503));
  await starting;
  // The older message comes first, and a blank line separates the two.
  expect(getStartDraft().text).toBe('Water the plants\n\nFeed the cat');
});

test('a message that is sent twice at once begins one session', async () => {
  const { answer, starting, names } = await sendOnSlowCloud();
  // Awaited before the first answer is given, so it has to return without a request of its own.
  // Otherwise it would wait for the held answer, and the test would never go on.
  await startSession('single-agent');
  answer.give({});
  await starting;
  expect(names.filter((name) => name === 'POST /api/v1/spaces/a/projects')).toHaveLength(1);
});

test('another try begins the same session, because the first one may have created it', async () => {
  const { answer, starting, requestsTo } = await sendOnSlowCloud();
  // Stays refused for the second try as well, so both fail and just their requests are compared.
  answer.refuse();
  await starting;
  // Even a changed text must not lead to a new id.
  changeStartDraft({ text: 'Water the plants twice' });
  await startSession('single-agent');
  const tries = requestsTo('POST /api/v1/spaces/a/projects').map(({ body }) => body?.id);
  // Without a second request the next check would pass for a single id and prove nothing.
  expect(tries.length).toBeGreaterThan(1);
  expect(new Set(tries).size).toBe(1);
});

test('a message that the agents refuse waits where it was written, and leaves no session behind', async () => {
  startProjects();
  const { names } = startServices({
    'POST /workspace/scratch': { workspace_root: '/a' },
    'POST /api/v1/spaces/a/projects': ({ body }) => ({ ...body, status: 'active', metadata: {} }),
    'GET /health': {},
    'POST /chat': () => refusal('Too busy', 503),
  });
  changeStartDraft({ text: 'Write a note' });
  await startSession('single-agent');
  expect(getStartDraft()).toMatchObject({ text: 'Write a note', isStarting: false });
  // The next try therefore gets a new id, unlike after a refused creation, where the id is kept.
  expect(getStartDraft().projectId).toBeUndefined();
  // The cloud had already created the project when the agents refused, so one request has to
  // follow for it. Its body isn't checked here.
  expect(names.filter((name) => name.startsWith('PATCH /api/v1/spaces/a/projects/'))).toHaveLength(
    1,
  );
});
