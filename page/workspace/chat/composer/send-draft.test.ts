/*
 * Drives `sendDraft` against faked services and checks which endpoint a message reaches and what
 * is left in the composer, the task and the reported errors. A test brings the shown task into a
 * state, either by writing to the chat store or by sending events on a stream, then writes a draft
 * and sends it. The requests are read back from the services in the order they were made, so a
 * list of expected paths also fixes their sequence. Services and draft are reset before each test,
 * as the tests work on the same project.
 */
import { afterEach, beforeEach, expect, onTestFinished, test, vi } from 'vitest';
import { authStore } from '#page/foundation/account/auth-store.ts';
import type { ChatMessage, ChatTask } from '#page/run-engine/chat/index.ts';
import { agentMessage, userMessage } from '#page/run-engine/chat/task/task.ts';
import { findOpenAsk } from '#page/run-engine/control/index.ts';
import { getProjectStore } from '#page/run-engine/projects/index.ts';
import {
  type OpenStream,
  PROJECT,
  type RunServices,
  startRunServices,
} from '#page/testing/runs.ts';
import { heldAnswer, refusal, settle } from '#page/testing/services.ts';
import {
  type ComposerDraft,
  changeDraft,
  getDraft,
  unsentDrafts,
} from '../../drafts/session-drafts.ts';
import { stop } from '../task-controls.ts';
import { sendDraft } from './send-draft.ts';

const FOLLOW_UPS = `/projects/${PROJECT}/follow-ups`;
const NEXT = `/chat/${PROJECT}`;
const REPLY = `/chat/${PROJECT}/human-reply`;
const FILE = { fileName: 'a.txt', filePath: '/a.txt' };

let services: RunServices;

beforeEach(() => {
  services = startRunServices();
  services.answer(`POST ${FOLLOW_UPS}`, () => ({ request_id: 'r', content: '' }));
  changeDraft(PROJECT, { text: '', files: [], reviewHandoffIds: [] });
});

afterEach(() => services.stop());

/** Puts the shown task into the given state, then writes a message and sends it. */
async function send(task: Partial<ChatTask>, draft: Partial<ComposerDraft> = {}) {
  const { activeTaskId, updateTask } = services.chat.getState();
  updateTask(activeTaskId ?? '', task);
  changeDraft(PROJECT, { text: 'Go on', ...draft });
  // Passes the question that is open at this moment, as if the composer were showing it. Tests
  // about a text that was sent before its question came call `sendDraft` themselves, without an
  // id.
  await sendDraft(PROJECT, findOpenAsk(services.task())?.id);
  await settle();
}

const queue = () => getProjectStore().projects[PROJECT]?.queuedMessages ?? [];
/**
 * Keeps only posts to the chat and project endpoints. Lookups such as the provider list, and the
 * DELETE that closes a session, don't appear in `sent()`.
 */
const messages = () =>
  services.asked.filter(({ method, path }) => method === 'POST' && /^\/(chat|projects)/.test(path));
const sent = () => messages().map(({ path }) => path);

const asked = userMessage('Write a report');
const plan = (isConfirm: boolean) => agentMessage('', { step: 'to_sub_tasks', isConfirm });
const end = agentMessage('Done', { step: 'end' });
const direct = agentMessage('Hello', { step: 'wait_confirm' });
/**
 * What is passed as `interaction` is spread last, so `ask({ interaction_type: 'approval' })` turns
 * the default question into an approval.
 */
const ask = (interaction: object, more: Partial<ChatMessage> = {}) =>
  agentMessage('Which one?', {
    step: 'ask',
    agent_name: 'browser_agent',
    interaction: { interaction_id: 'i1', interaction_type: 'question', ...interaction },
    ...more,
  });

// The path tells what became of the message: `/chat` starts a new run, `NEXT` goes on in the
// session's open stream, `FOLLOW_UPS` queues behind a task that isn't over, and `REPLY` answers
// the open question. A finished task continues with `NEXT` only if it ended properly; after a
// failure or a stop the message needs a new run.
test.each<[string, Partial<ChatTask>, string[]]>([
  ['a new session', {}, ['/chat']],
  ['a running task', { status: 'running', messages: [asked] }, [FOLLOW_UPS]],
  ['a paused task', { status: 'pause', messages: [asked] }, [FOLLOW_UPS]],
  ['a task that just began', { messages: [asked] }, [FOLLOW_UPS]],
  ['a plan that waits', { messages: [asked, plan(false)] }, [FOLLOW_UPS]],
  ['a finished task', { status: 'finished', messages: [asked, end] }, [NEXT]],
  [
    'a task that ended before its plan was confirmed',
    { status: 'finished', messages: [asked, plan(false), end] },
    [NEXT],
  ],
  ['a direct answer', { hasWaitConfirm: true, messages: [asked, direct] }, [NEXT]],
  ['a task that was stopped here', { status: 'finished', messages: [asked] }, ['/chat']],
  [
    'a failed task',
    { status: 'finished', messages: [asked, agentMessage('No', { isFailure: true }), end] },
    ['/chat'],
  ],
  ['a playback', { type: 'share', messages: [asked] }, ['/chat']],
  ['an open question', { activeAsk: 'browser_agent', messages: [asked, ask({})] }, [REPLY]],
  [
    'an open approval',
    { activeAsk: 'a', messages: [asked, ask({ interaction_type: 'approval' })] },
    [],
  ],
])('after %s', async (_, task, paths) => {
  await send(task, { files: [FILE] });
  expect(sent()).toEqual(paths);
  // An answer has no files; they wait for the next message.
  const files = messages().map(({ body }) => body?.attaches ?? body?.attachment_paths);
  expect(files).toEqual(paths.map((path) => (path === REPLY ? undefined : [FILE.filePath])));
  // An approval can't be answered in words, so `sendDraft` returns before it empties the draft.
  // With no expected path, the text must still be "Go on".
  expect(getDraft(PROJECT).text).toBe(paths.length > 0 ? '' : 'Go on');
});

test("a message starts a new stream if the session's stream is gone", async () => {
  await services.loseSessionStream();
  // The same finished task leads to `NEXT` in the table above; only the lost stream makes the
  // difference.
  await send({ status: 'finished', messages: [asked, end] });
  expect(sent()).toEqual(['/chat']);
});

test('another model is used from the next message on, which begins a run with what went before', async () => {
  const stream = await services.begin();
  await stream.send('end', 'Done');
  await send({});
  expect(sent()).toEqual(['/chat', NEXT]);
  // These events carry the second message through to its end, so that its result, "Done too", can
  // turn up in the context of the third.
  await stream.send('new_task_state', { task_id: services.chat.getState().activeTaskId });
  await stream.send('confirmed', { question: 'Go on' });
  await stream.send('end', 'Done too');

  // The open stream was started with the former effort. The next message therefore closes that
  // session with a DELETE and starts a run, which gets the earlier results as `project_context`.
  getProjectStore().setProjectThinkingEffort(PROJECT, 'high');
  await send({}, { text: 'Think' });
  expect(sent()).toEqual(['/chat', NEXT, '/chat']);
  expect(services.requestsTo(`DELETE ${NEXT}`)).toHaveLength(1);
  expect(services.requestsTo('POST /chat').at(-1)?.body).toMatchObject({
    thinking_effort: 'high',
    project_context: expect.stringContaining('Result: Done too'),
  });
});

test("a message that hasn't been accepted yet survives a reload", async () => {
  // Replaced by the promise's `resolve` once the request arrives. Until then it does nothing, so
  // the test must settle before it calls `take`.
  let take = (_answer: Response) => {};
  services.answer(`POST ${NEXT}`, () => new Promise((resolve) => (take = resolve)));
  const sending = send({ status: 'finished', messages: [asked, end] }, { files: [FILE] });
  await settle();
  changeDraft(PROJECT, { text: 'And this' });
  const since = { [PROJECT]: { text: 'And this', files: [] } };
  // The message under way and the text typed since are kept apart: the first is in `outgoing`
  // until the backend accepts it, the second in `written`.
  expect(unsentDrafts()).toMatchObject({
    written: since,
    outgoing: [{ projectId: PROJECT, draft: { text: 'Go on', files: [FILE] } }],
  });
  take(Response.json({}));
  await sending;
  expect(unsentDrafts()).toMatchObject({ written: since, outgoing: [] });
});

test('a message that was on its way at a log-out waits for its user, and the next one hears nothing of it', async () => {
  services.answer(`POST ${NEXT}`, () => {
    // The log-out happens while the request is open, so `hasLeft()` is already true when the
    // refusal comes back. The draft is put back, and `send` returns before it would show an error.
    authStore.getState().logout();
    return refusal('Sign in first');
  });
  await send({ status: 'finished', messages: [asked, end] }, { files: [FILE] });
  expect(getDraft(PROJECT)).toMatchObject({ text: 'Go on', files: [FILE] });
  expect(services.errors).toEqual([]);
});

test('nothing is sent without text, files or a model', async () => {
  // Blank text is dropped silently, so the only error expected below comes from the second
  // attempt. That one fails in `requireModel`, before the draft is taken, and "Go on" stays.
  await send({}, { text: ' \n' });
  authStore.setState({ hasModelConfigured: false });
  await send({});
  expect(sent()).toEqual([]);
  expect(services.errors).toEqual(['Please select a model first.']);
  expect(getDraft(PROJECT).text).toBe('Go on');
});

test('a message goes back to the composer if its model, or that of a worker, turns out to be deleted', async () => {
  const { setProjectModel } = getProjectStore();
  const names = { model_platform: 'openai', model_type: 'gpt' };
  setProjectModel(PROJECT, { modelType: 'custom', provider_id: 9, ...names });
  // Runs even if an expectation fails, so the custom model doesn't stay behind for later tests.
  onTestFinished(() => setProjectModel(PROJECT, { modelType: 'cloud', ...names }));
  await send({}, { files: [FILE] });
  expect(sent()).toEqual([]);
  expect(getDraft(PROJECT)).toMatchObject({ text: 'Go on', files: [FILE] });

  // The session's own model is in order again. From here on only the worker's provider 9, which
  // the empty list lacks, can hold the message back.
  setProjectModel(PROJECT, { modelType: 'cloud', ...names });
  services.answer('GET /api/v1/providers', { items: [] });
  const mcp_tools = { mcpServers: {} };
  const editor = { name: 'Editor', description: '', tools: [], selectedTools: [], mcp_tools };
  const workerInfo = { ...editor, model_provider_id: 9 };
  const worker = { agent_id: 'w', name: 'Editor', type: 'Editor', tasks: [], log: [], workerInfo };
  authStore.setState(({ email }) => ({ workerListData: { [email ?? '']: [worker] } }));
  onTestFinished(() => {
    authStore.setState({ workerListData: {} });
  });
  await send({}, { text: 'With the editor' });
  expect(sent()).toEqual([]);
  expect(getDraft(PROJECT).text).toBe('With the editor');
});

test('a follow-up includes its files and the earlier work, and continues the open stream', async () => {
  const before = services.chat.getState().activeTaskId;
  await send({ status: 'finished', messages: [asked, end] }, { text: '', files: [FILE] });
  const [request] = services.requestsTo(`POST ${NEXT}`);
  const { activeTaskId, nextTaskId } = services.chat.getState();
  // It waits for no other answer.
  expect(services.asked[0]).toBe(request);
  // A draft with files but no text still needs a question, so a standard sentence takes its place.
  expect(request?.body).toEqual({
    question: 'Please use the attached file(s).',
    task_id: activeTaskId,
    attaches: [FILE.filePath],
    project_context: expect.stringContaining('Write a report'),
  });
  expect(nextTaskId).toBe(activeTaskId);
  expect(activeTaskId).not.toBe(before);
  // `toMatchObject` also compares the length of arrays: the new task holds exactly one message,
  // the one with the file.
  expect(services.task()).toMatchObject({ isPending: true, messages: [{ attaches: [FILE] }] });
  expect(getDraft(PROJECT).files).toEqual([]);
});

test('if the backend has forgotten the session, the message starts a new run, once', async () => {
  services.answer(`POST ${NEXT}`, () => refusal('Not found', 404));
  await send({ status: 'finished', messages: [asked, end] });
  expect(sent()).toEqual([NEXT, '/chat']);
  const tasks = Object.values(services.chat.getState().tasks);
  // The failed follow-up and the new run are two attempts at one message. It must not be left in a
  // task for each of them.
  expect(tasks.filter(({ messages }) => messages[0]?.content === 'Go on')).toHaveLength(1);
});

test('a rejected follow-up shows the reason, and the next message starts a new run', async () => {
  services.answer(`POST ${NEXT}`, () => refusal('Too busy', 503));
  await send({ status: 'finished', messages: [asked, end] });
  expect(services.errors).toEqual(['Too busy']);
  // Unlike the 404 above, a 503 starts no other run. The message stays in its task with the error
  // below it, and because that task has failed, the next message goes to `/chat`.
  expect(services.task()).toMatchObject({
    status: 'finished',
    messages: [{ content: 'Go on' }, { content: '❌ **Error**: Too busy', isFailure: true }],
  });
  await send({});
  expect(sent()).toEqual([NEXT, '/chat']);
});

test('two quick clicks queue one message, and text written in the meantime is kept', async () => {
  const saving = heldAnswer<Response>();
  services.answer(`POST ${FOLLOW_UPS}`, () => saving.promise);
  const first = send({ status: 'running', messages: [asked] }, { files: [FILE] });
  // The first call takes the draft before it waits for anything, so this one finds nothing written
  // and returns.
  await sendDraft(PROJECT);
  await settle();
  changeDraft(PROJECT, { text: 'And then' });
  saving.give(refusal('Disk full', 500));
  await first;
  expect(services.requestsTo(`POST ${FOLLOW_UPS}`)).toHaveLength(1);
  expect(services.errors).toEqual(['Disk full']);
  // The message that failed was written first, so it goes before the newer text, with a blank line
  // between them.
  expect(getDraft(PROJECT)).toMatchObject({ text: 'Go on\n\nAnd then', files: [FILE] });
});

test('a message counts as queued if only the response was lost', async () => {
  let id = '';
  services.answer(`POST ${FOLLOW_UPS}`, () => {
    // Remembers the id that the page chose and then fails as `fetch` does when the connection
    // breaks. The queue fetched afterwards lists the same id, which proves that the message was
    // saved.
    id = String(services.requestsTo(`POST ${FOLLOW_UPS}`)[0]?.body?.request_id);
    throw new TypeError('Failed to fetch');
  });
  services.answer(`GET ${FOLLOW_UPS}`, () =>
    Response.json({
      items: [{ request_id: id, content: 'Go on', created_at: 1, source: 'local' }],
    }),
  );
  await send({ status: 'running', messages: [asked] });
  expect(services.errors).toEqual([]);
  expect(queue().map(({ task_id }) => task_id)).toEqual([id]);
});

/** A task at work that has these open questions. */
async function askUser(...ids: string[]) {
  // Beginning the stream already posts to `/chat`, which is why the paths expected after `askUser`
  // start with it.
  const stream = await services.begin();
  for (const interaction_id of ids) {
    const question = { interaction_type: 'question', agent: 'browser_agent', question: 'Which?' };
    await stream.send('ask', { ...question, interaction_id });
  }
}

test('an answer goes to one question without a model, and its files wait for the next message', async () => {
  await askUser('i1', 'i2');
  // `sendDraft` asks for a model only if the text isn't an answer, so this must not hold up the
  // reply.
  authStore.setState({ hasModelConfigured: false });
  await send({}, { files: [FILE] });
  expect(services.requestsTo(`POST ${REPLY}`)[0]?.body).toEqual({
    agent: 'browser_agent',
    reply: 'Go on',
    interaction_id: 'i1',
    decision_request_id: 'desktop-reply:i1',
  });
  expect(services.task()).toMatchObject({ askList: [], isPending: false });
  expect(getDraft(PROJECT)).toMatchObject({ text: '', files: [FILE] });
  // The first two messages are the request and question `i1`. The second question follows the
  // answer to the first.
  expect(services.task().messages.slice(2)).toMatchObject([
    { content: 'Go on', interactionResponseTo: 'i1' },
    { interaction: { interaction_id: 'i2' } },
  ]);

  // The waiting file makes the draft count as written, so it gets as far as the check for empty
  // answers. No second reply is sent.
  await send({}, { text: '' });
  expect(services.errors).toEqual(['Message cannot be empty']);
  expect(services.requestsTo(`POST ${REPLY}`)).toHaveLength(1);
});

test('a message that was sent before a question came is no answer to it', async () => {
  await askUser('i1');
  changeDraft(PROJECT, { text: 'Yes, then read this', files: [FILE] });
  // Without an id the open question doesn't match, so the text is queued although `i1` could be
  // answered.
  await sendDraft(PROJECT);
  expect(sent()).toEqual(['/chat', FOLLOW_UPS]);
});

test('a draft that was there when a question came is a follow-up until it is sent or emptied', async () => {
  changeDraft(PROJECT, { text: 'When you are done' });
  await askUser('i1');
  // Editing doesn't make a draft newer: it was begun before the question and remains a follow-up.
  // The question stays open.
  await send({}, { text: 'When you are done, write a report' });
  expect(sent()).toEqual(['/chat', FOLLOW_UPS]);
  expect(findOpenAsk(services.task())).toBeDefined();

  // Sending has emptied the composer, so this text is begun while the question is open and counts
  // as its answer.
  changeDraft(PROJECT, { text: 'The old one' });
  await send({}, { text: 'The old one.' });
  expect(sent().at(-1)).toBe(REPLY);
});

// The first list is typed and the second is brought back by undo or redo. An empty string before
// "Milk" is what the field reports when a new text replaces everything. Undo then restores "Tea",
// which is older than the question and so a follow-up, whereas redo restores "Milk", which was
// begun after it and answers it.
test.each<[string, string[], string[], string]>([
  ['emptied and written anew, answers it', ['', 'T', 'Te', 'Tea'], [], REPLY],
  ['replaced and brought back by undo, is a follow-up', ['', 'Milk'], ['Tea'], FOLLOW_UPS],
  [
    'changed, deleted and brought back, is a follow-up',
    ['Teas', 'Tea', 'Te', 'T', '', 'Milk'],
    ['', 'Teas'],
    FOLLOW_UPS,
  ],
  ['replaced by an answer that redo brings back, answers it', ['', 'Milk'], ['Tea', 'Milk'], REPLY],
])('a draft that was there when a question came, and was then %s', async (_, typed, back, path) => {
  changeDraft(PROJECT, { text: 'Tea' });
  await askUser('i1');
  for (const text of typed) changeDraft(PROJECT, { text });
  for (const text of back) changeDraft(PROJECT, { text }, true);
  await sendDraft(PROJECT, findOpenAsk(services.task())?.id);
  expect(sent()).toEqual(['/chat', path]);
});

// A reply from elsewhere closes the question but leaves the task running, so the text sent again
// is queued. An `end` finishes the task, so there it becomes the next one.
test.each<[string, (stream: OpenStream) => Promise<void>, string, string]>([
  [
    'was answered elsewhere',
    (stream) => stream.send('human_reply', { interaction_id: 'i1', reply: 'Green' }),
    'This question was answered elsewhere',
    FOLLOW_UPS,
  ],
  [
    'is over with its task',
    (stream) => stream.send('end', 'Done'),
    'This task is no longer waiting for a reply.',
    NEXT,
  ],
])(
  'an answer to a question that %s is sent as a message only if the user sends it again',
  async (_, close, reason, path) => {
    await askUser('i1');
    changeDraft(PROJECT, { text: 'Black' });
    await close(services.lastStream());
    // The text was begun as an answer and its question has closed, so the first attempt only
    // stores the reason with the draft. From then on it counts as a message, and the second
    // attempt sends it.
    await send({}, { text: 'Black' });
    expect(sent()).toEqual(['/chat']);
    expect(getDraft(PROJECT)).toMatchObject({ text: 'Black', refusal: reason });
    await send({}, { text: 'Black' });
    expect(sent()).toEqual(['/chat', path]);
  },
);

test('whoever stops the task that asks can send what they have written as a message', async () => {
  await askUser('i1');
  changeDraft(PROJECT, { text: 'Black' });
  const taskId = services.chat.getState().activeTaskId ?? '';
  await stop({ chat: services.chat, projectId: PROJECT, taskId });
  // One attempt is enough here: after a stop by the user, no refusal holds the text back first.
  await send({}, { text: 'Black' });
  expect(sent()).toEqual(['/chat', `${NEXT}/skip-task`, FOLLOW_UPS]);
});

test('what is written right after an answer is a message', async () => {
  await askUser('i1');
  // Not awaited: the composer is emptied before the reply goes out, so what is typed next is a new
  // text even while the answer is under way.
  const sending = send({}, { text: 'Green' });
  changeDraft(PROJECT, { text: 'And then' });
  await sending;
  await send({}, { text: 'And then' });
  expect(sent()).toEqual(['/chat', REPLY, FOLLOW_UPS]);
});

// A refusal in the response body closes the question, so `activeAsk` becomes empty and the
// repeated text is a follow-up. An HTTP error leaves the question open, and the text answers it
// again.
test.each([
  ['is refused', () => ({ code: 1, text: 'Too late' }), '', 'Too late'],
  ['fails', () => refusal('No', 500), 'browser_agent', 'No'],
])('an answer that %s returns to the composer', async (_, reply, activeAsk, reason) => {
  await askUser('i1');
  services.answer(`POST ${REPLY}`, reply);
  await send({});
  expect(services.errors).toEqual([reason]);
  expect(getDraft(PROJECT)).toMatchObject({ text: 'Go on', refusal: reason });
  expect(services.task()).toMatchObject({ activeAsk });
  // Only the request and the question are left: the answer that didn't get through is no longer
  // among the messages.
  expect(services.task().messages).toHaveLength(2);
  await send({}, { text: 'Go on' });
  expect(sent()).toEqual(['/chat', REPLY, activeAsk ? REPLY : FOLLOW_UPS]);
  // The reason belongs to the text that was refused and goes when that text is deleted.
  changeDraft(PROJECT, { text: '' });
  expect(getDraft(PROJECT).refusal).toBeUndefined();
});

test('an answer whose receipt got lost is sent again, and counts', async () => {
  await askUser('i1');
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] });
  services.answer(`POST ${REPLY}`, () => {
    // Replaces itself before it throws, so the first request fails as if its response were lost
    // and the repeat succeeds.
    services.answer(`POST ${REPLY}`, { code: 0 });
    throw new TypeError('Failed to fetch');
  });
  const sending = send({});
  await settle();
  // Moves the faked clock far enough for the reply to be sent again.
  await vi.advanceTimersByTimeAsync(500);
  await sending;
  vi.useRealTimers();
  expect(services.errors).toEqual([]);
  expect(services.task().messages.at(-1)).toMatchObject({ role: 'user', content: 'Go on' });
  const [first, second] = services.requestsTo(`POST ${REPLY}`);
  // The repeat is identical, including `decision_request_id`, so both requests name the same
  // decision.
  expect(second?.body).toEqual(first?.body);
});
