/*
 * Runs `replaySharedTask` against simulated services and checks what the user sees, what the
 * stores hold and which requests went out. Each test starts with fresh services and one active
 * Space. Most of them call `open`, which starts a playback and returns its stream, and then send
 * recorded steps through it. The others look at links that fail, or at a user who is busy
 * elsewhere.
 */
import { afterEach, beforeEach, expect, test } from 'vitest';
import { freshSpaceState } from '#page/foundation/spaces/space-state.ts';
import { getSpaceStore, spaceStore } from '#page/foundation/spaces/space-store.ts';
import { getProjectEventStore } from '#page/run-engine/events/index.ts';
import { findActiveRuns } from '#page/run-engine/find-active-runs.ts';
import { getProjectStore, startProjects } from '#page/run-engine/projects/index.ts';
import { PROJECT, type RunServices, startRunServices } from '#page/testing/runs.ts';
import { refusal, settle } from '#page/testing/services.ts';
import { sendDraft } from '../chat/composer/send-draft.ts';
import { stop } from '../chat/task-controls.ts';
import { changeDraft } from '../drafts/session-drafts.ts';
import { replaySharedTask } from './replay-shared-task.ts';

const DAY = 24 * 60 * 60;
/**
 * In seconds, and two days back, so that a clock running on the present time instead of the
 * recording's would be far off.
 */
const RECORDED_AT = Date.now() / 1000 - 2 * DAY;

let services: RunServices;

startProjects();

beforeEach(() => {
  services = startRunServices();
  spaceStore.setState(freshSpaceState());
  const space = { id: 's', name: '', sourceType: 'blank', status: 'active', rootPath: null };
  getSpaceStore().upsertSpaces([space as never], 's');
  // Echoes the request, so that the created project keeps the id and name the page gave it.
  services.answer('POST /api/v1/spaces/s/projects', ({ body }) => ({ ...body }));
  // Only the part before the bar is the question, so "secret" must not turn up in the message.
  services.answer('GET /api/v1/chat/share/info/token', () => ({ question: 'Compare apps|secret' }));
});

afterEach(() => services.stop());

/** The session that the user sees, and the task in it. */
function shown() {
  const { activeProjectId: projectId, getActiveChatStore } = getProjectStore();
  const chat = getActiveChatStore();
  const taskId = chat?.getState().activeTaskId;
  if (!projectId || !chat || !taskId) throw new Error('No task is shown');
  // `task` is a function because the store may replace the task object with each step; call it
  // again after every change.
  return { projectId, chat, taskId, task: () => chat.getState().tasks[taskId] };
}

async function open() {
  await replaySharedTask('token__task-1');
  // `replaySharedTask` doesn't wait for the playback it starts, so the stream may not exist until
  // this has settled.
  await settle();
  const stream = services.lastStream('/api/v1/chat/share/playback/token');
  // `seconds` counts from the start of the recording, not from the previous step.
  const step = (name: string, data: object, seconds: number) =>
    stream.send(name, data, { timestamp: RECORDED_AT + seconds });
  return { ...shown(), stream, step };
}

test("while the user's own agents work, a shared task plays in another session, and stops quietly", async () => {
  await services.begin();
  const playback = await open();
  expect(playback.projectId).not.toBe(PROJECT);
  expect(playback.task()).toMatchObject({ type: 'share', messages: [{ content: 'Compare apps' }] });
  expect(services.task()).toMatchObject({ messages: [{ content: 'Write a report' }] });

  // Stopping a playback must not send any request, so the count has to stay the same.
  const before = services.asked.length;
  await stop(playback);
  await settle();
  expect(playback.task()).toMatchObject({ status: 'finished', durableRunStatus: 'stopped' });
  expect(services.asked).toHaveLength(before);

  // The user's own run is the counterpart: stopping that one does reach the backend, exactly once.
  getProjectStore().setActiveProject(PROJECT);
  await stop(shown());
  expect(services.requestsTo(`POST /chat/${PROJECT}/skip-task`)).toHaveLength(1);
});

test.each([false, true])(
  'whoever has a half-written message stays there only while typing (%s)',
  async (isTyping) => {
    // Stands in for a focused text field: it matches any selector that mentions a textarea.
    const field = {
      closest: () => null,
      matches: (selector: string) => selector.includes('textarea'),
    };
    Object.assign(document, { activeElement: field });
    const before = getProjectStore().activeProjectId;
    const playing = replaySharedTask('token__task-1');
    // The call above has run up to its first wait, so it is already watching for typing when this
    // key arrives.
    if (isTyping) document.dispatchEvent(new Event('keydown'));
    await playing;
    expect(getProjectStore().activeProjectId === before).toBe(isTyping);
  },
);

test("a playback's clock follows the recording, and the session's panel its steps", async () => {
  const { projectId, taskId, task, step, stream } = await open();
  await step('confirmed', { question: 'Compare apps' }, 0);
  await step('to_sub_tasks', { sub_tasks: [{ id: '1', content: 'List them' }] }, 60);
  await step('assign_task', { task_id: 'task-1', assignee_id: 'a' }, 70);
  await step('create_agent', { agent_id: 'a', agent_name: 'browser_agent' }, 90);
  // The last step was recorded at 90 s, hence 90,000 ms, although the test itself takes only
  // moments.
  expect(task()).toMatchObject({ status: 'running', taskTime: 0, elapsed: 90_000 });
  // A playback has the status "running" but doesn't count as an active run.
  expect(await findActiveRuns(new AbortController().signal)).toBe('idle');
  await step('end', { message: 'Done' }, 120);
  await stream.close();
  expect(task()).toMatchObject({ status: 'finished', elapsed: 120_000 });
  const { chat, view, hasHydratedSnapshot } = getProjectEventStore(projectId).getSnapshot();
  expect(chat.nodes).toMatchObject([
    { kind: 'message', legacyStep: 'confirmed' },
    { kind: 'plan' },
    { kind: 'activity', activityType: 'task', taskId },
    { kind: 'activity', activityType: 'agent' },
    { kind: 'message' },
    { kind: 'run_status' },
  ]);
  expect([...view.runs.values()]).toMatchObject([{ status: 'completed' }]);
  // Otherwise the backend's list, which is empty, would replace it.
  expect(hasHydratedSnapshot).toBe(true);
});

// The session is created without a name of its own, and sending the first draft names it both in
// the Space store and in the cloud.
test('the first message of their own gives the user a session with a name', async () => {
  const { projectId } = await open();
  changeDraft(projectId, { text: 'Add their prices' });
  await sendDraft(projectId);
  expect(getSpaceStore().getProjectMeta(projectId)?.name).toBe('Add their prices');
  expect(services.requestsTo(`PUT /api/v1/chat/project/${projectId}/name`)).toMatchObject([
    { query: { new_name: 'Add their prices' } },
  ]);
});

test('a shared task is played even if the cloud does not tell its question', async () => {
  // Unlike a 404, this failure is tolerated: the question starts out empty and the "confirmed"
  // step supplies it.
  services.answer('GET /api/v1/chat/share/info/token', () => refusal('Not now', 500));
  const { task, step } = await open();
  await step('confirmed', { question: 'Compare apps' }, 0);
  expect(task()?.messages).toMatchObject([{ role: 'user', content: 'Compare apps' }]);
});

test("a link can't lead to another address", async () => {
  // The slashes of the token are encoded, so it remains a single segment of the path.
  services.answer('GET /api/v1/chat/share/info/..%2F..%2Fuser', () => ({ question: '' }));
  await replaySharedTask('../../user__task-1');
  await settle();
  const paths = services.asked.map(({ path }) => path);
  expect(paths).toContain('/api/v1/chat/share/playback/..%2F..%2Fuser?delay_time=0.1');
});

test('a link that is no longer valid opens nothing', async () => {
  // A 404 is thrown on before the session is created, which is why no project is requested.
  services.answer('GET /api/v1/chat/share/info/token', () => refusal('Gone', 404));
  await replaySharedTask('token__task-1');
  expect(services.errors).toEqual(['Gone']);
  expect(services.requestsTo('POST /api/v1/spaces/s/projects')).toEqual([]);
});

// The first three contain no task id. The last two do, but fail on their token, before anything is
// requested.
test.each(['', 'token', 'token__', '__task', '..__task'])(
  'the link "%s" is rejected',
  async (link) => {
    const before = services.asked.length;
    await replaySharedTask(link);
    expect(services.errors).toHaveLength(1);
    expect(services.asked).toHaveLength(before);
  },
);
