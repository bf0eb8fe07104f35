/*
 * Drives a real remote session against stubbed services and a stubbed socket. Each test starts
 * from a snapshot that holds the first two of six events, then plays the cloud through frames and
 * answers and checks the store, the requests made, or both. The setup stubs the globals before it
 * opens the session, because the session uses them from the start. After each frame a test lets
 * pending work settle before it looks at the result.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import type { CloudRunEvent } from '#api/remote-control.ts';
import { journalOf, mirrored, PROJECT } from '#page/testing/journal.ts';
import { memoryStorage } from '#page/testing/memory-storage.ts';
import {
  heldAnswer,
  refusal,
  type Services,
  settle,
  startServices,
} from '#page/testing/services.ts';
import { openRemoteSession, type RemoteSession } from './remote-session.ts';
import { findTrouble, findUnseenMessages } from './sent-commands.ts';

const SESSION = 'GET /api/v1/remote-control/sessions/{sessionId}';
const SNAPSHOT = 'GET /api/v1/remote-control/sessions/{sessionId}/snapshot';
const NEXT_EVENTS = 'GET /api/v1/remote-control/sessions/{sessionId}/events';
const COMMANDS = 'POST /api/v1/remote-control/sessions/{sessionId}/commands';
const ASK = { interaction_id: 'i', interaction_type: 'question', agent: 'a', question: 'Which?' };

/**
 * The cursors run from 101 to 106, so the snapshot's cursor of 102 stands right after the first
 * user message, and the question at 103 is next.
 */
const EVENTS: CloudRunEvent[] = journalOf('r', [
  { event_type: 'run.attempt_started' },
  { event_type: 'user.message', payload: { content: 'Write about tea' } },
  { event_type: 'interaction.requested', legacy_step: 'ask', payload: ASK },
  { event_type: 'interaction.resolved', payload: { interaction_id: 'i', reply: 'Green' } },
  mirrored('end', { message: 'Here is the report.' }),
  { event_type: 'run.completed' },
]).map((event, index) => ({ ...event, cloud_cursor: 101 + index }));

/**
 * Takes the place of the browser's WebSocket: it records what is sent, and tests call its handlers
 * to play the cloud. The static `last` is the newest socket, which matters once a session has been
 * reopened.
 */
class StubSocket {
  static readonly OPEN = 1;
  static last: StubSocket;
  readyState = 1;
  sent: string[] = [];
  onopen = () => {};
  onmessage = (_: { data: string }) => {};
  onclose = (_: { code: number; reason: string }) => {};

  constructor() {
    StubSocket.last = this;
    // Opening has to wait for a later turn, because handlers can be assigned only after the
    // constructor returns. A direct call would reach the empty default.
    setImmediate(() => this.onopen());
  }
  send = (text: string) => void this.sent.push(text);
  close() {}
}

let services: Services;
let session: RemoteSession;
/**
 * How many of the events the snapshot knows. It is read at each request, so a test can raise it to
 * let the cloud move on.
 */
let told: number;

beforeEach(async () => {
  told = 2;
  vi.stubGlobal('WebSocket', StubSocket);
  vi.stubGlobal('localStorage', memoryStorage());
  vi.stubGlobal('sessionStorage', memoryStorage());
  for (const method of ['warn', 'error'] as const) {
    vi.spyOn(console, method).mockImplementation(() => {});
  }
  services = startServices({
    [SESSION]: {
      title: 'Alpha',
      status: 'active',
      bridge_status: 'online',
      expires_at: new Date(Date.now() + 60_000).toISOString(),
      project_id: PROJECT,
    },
    [SNAPSHOT]: () => ({
      project_id: PROJECT,
      current_cursor: 100 + told,
      runs: [],
      recent_events: EVENTS.slice(0, told),
      events_truncated: false,
    }),
    // Gives one event per page to force several requests. After cursor 103, for example, it
    // returns 104 with has_more true, because 105 and 106 remain.
    [NEXT_EVENTS]({ query }) {
      const items = EVENTS.filter((one) => one.cloud_cursor > Number(query.after_cursor));
      const [next] = items;
      return { items: next ? [next] : [], has_more: items.length > 1 };
    },
    [COMMANDS]: { command_id: 'c', status: 'sent' },
  });
  session = openRemoteSession({ sessionId: 's', linkToken: 'secret' });
  await settle();
});
afterEach(() => {
  // Closing clears the expiry timer and closes the socket, so that they don't run on into the next
  // test.
  session.close();
  vi.unstubAllGlobals();
});

const said = () =>
  session.store.getState().tasks.flatMap(({ task }) => task.messages.map(({ content }) => content));

async function receive(frame: object): Promise<void> {
  StubSocket.last.onmessage({ data: JSON.stringify(frame) });
  await settle();
}

test('shows what was said, and catches up page by page when it has missed something', async () => {
  expect(said()).toEqual(['Write about tea']);
  expect(StubSocket.last.sent.map((text) => JSON.parse(text).link_token)).toEqual(['secret']);
  // Cursor 103 follows 102 directly, so the event is taken from the frame and nothing has to be
  // fetched.
  await receive({ type: 'canonical_event', ...EVENTS[2] });
  expect(said()).toEqual(['Write about tea', 'Which?']);
  expect(services.requestsTo(NEXT_EVENTS)).toHaveLength(0);

  // Cursor 106 leaves a gap after 103. The pages with 104, 105 and 106 fill it, which makes three
  // requests.
  await receive({ type: 'canonical_event', ...EVENTS[5] });
  expect(said()).toEqual(['Write about tea', 'Which?', 'Green', 'Here is the report.']);
  expect(services.requestsTo(NEXT_EVENTS)).toHaveLength(3);
});

test('a page that does not go on ends in one snapshot', async () => {
  services.answer(NEXT_EVENTS, { items: [], has_more: true });
  told = EVENTS.length;
  // A pong has no handler, but its cursor still shows that the story at 102 is behind. The empty
  // page doesn't move that cursor although it claims more, so the session loads a second snapshot
  // instead of asking forever.
  await receive({ type: 'pong', current_cursor: 106 });
  expect(said()).toHaveLength(4);
  expect(services.requestsTo(NEXT_EVENTS)).toHaveLength(1);
  expect(services.requestsTo(SNAPSHOT)).toHaveLength(2);
});

test('an answer that the desktop refuses leaves the question open', async () => {
  await receive({ type: 'canonical_event', ...EVENTS[2] });
  const [task] = session.store.getState().tasks;
  const ask = task?.task.messages.at(-1);
  if (!task || !ask) throw new Error('Nothing was asked');
  await session.reply({ runId: task.runId, ask }, 'Black');
  const openAsk = () => session.store.getState().tasks[0]?.task.activeAsk;
  expect([openAsk(), said().at(-1)]).toEqual(['', 'Black']);

  await receive({ type: 'command_status', command_id: 'c', status: 'failed', error: 'Too late' });
  expect([openAsk(), said().at(-1)]).toEqual(['a', 'Which?']);
  // A final status never changes.
  await receive({ type: 'command_status', command_id: 'c', status: 'completed' });
  expect(session.store.getState().commands).toMatchObject([
    { type: 'human_reply', content: 'Black', status: 'failed', error: 'Too late' },
  ]);
  expect(session.takeBackAnswers()).toEqual(['Black']);
  expect(session.takeBackAnswers()).toEqual([]);

  // Giving back is marked on the command and not on its text, so the same words are returned again
  // when the second command fails.
  services.answer(COMMANDS, { command_id: 'c2', status: 'sent' });
  await session.reply({ runId: task.runId, ask }, 'Black');
  await receive({ type: 'command_status', command_id: 'c2', status: 'failed', error: 'Too late' });
  expect(session.takeBackAnswers()).toEqual(['Black']);
});

test('a question without options closes when it is decided without words', async () => {
  // Unlike other answers, the socket's frames keep what is null.
  const payload = { ...ASK, interaction_type: 'approval', options: null };
  await receive({ type: 'canonical_event', ...EVENTS[2], payload });
  const openAsk = () => session.store.getState().tasks[0]?.task.activeAsk;
  expect(openAsk()).toBe('a');
  const decided = { interaction_id: 'i', decision: { decision: 'approved' } };
  await receive({ type: 'canonical_event', ...EVENTS[3], payload: decided });
  expect(openAsk()).toBe('');
});

test('a message whose answer got lost is sent once more, as the same one', async () => {
  services.answer(COMMANDS, () => {
    // The request is counted before its answer is made, so the first attempt fails and the second
    // succeeds.
    if (services.requestsTo(COMMANDS).length === 1) throw new TypeError('Failed to fetch');
    return { command_id: 'c', status: 'sent' };
  });
  await session.say('Add prices');
  const [first, second] = services.requestsTo(COMMANDS).map(({ body }) => body?.client_request_id);
  expect(second).toBe(first);
  expect(session.store.getState().commands).toMatchObject([{ id: 'c', content: 'Add prices' }]);
});

test('a message that waits is still there after a reload, until it has become a task', async () => {
  const unseen = () => findUnseenMessages(session.store.getState()).map(({ content }) => content);
  await session.say('Add prices');
  await receive({ type: 'command_status', command_id: 'c', status: 'completed' });
  // Closing keeps the stored commands, and the same session id finds them again under the same
  // storage key.
  session.close();
  session = openRemoteSession({ sessionId: 's', linkToken: 'secret' });
  await settle();
  expect(unseen()).toEqual(['Add prices']);
  const [next] = journalOf('r2', [
    { event_type: 'user.message', payload: { content: 'Add prices' } },
  ]);
  // The task of a new run with the same words is what ends the waiting.
  await receive({ type: 'canonical_event', ...next, cloud_cursor: 103 });
  expect(unseen()).toEqual([]);
});

test('a message that was removed on the desktop no longer waits', async () => {
  await session.say('Add prices');
  await receive({ type: 'command_status', command_id: 'c', status: 'completed' });
  expect(findUnseenMessages(session.store.getState())).toHaveLength(1);
  const [event] = journalOf('r', [
    { event_type: 'admission.withdrawn', payload: { command_id: 'c' } },
  ]);
  await receive({ type: 'canonical_event', ...event, cloud_cursor: 103 });
  expect(findUnseenMessages(session.store.getState())).toEqual([]);
});

test('a failed message can be sent again once, and not while its copy is on its way', async () => {
  const trouble = () => findTrouble(session.store.getState().commands)?.content;
  await session.say('Add prices');
  await receive({ type: 'command_status', command_id: 'c', status: 'failed', error: 'Busy' });
  expect(trouble()).toBe('Add prices');
  services.answer(COMMANDS, { command_id: 'c2', status: 'sent' });
  await session.say('Add prices');
  // The copy is under way with the same words, so the failure of the first command is no longer
  // reported.
  expect(trouble()).toBeUndefined();
});

test('what goes wrong on another phone is not reported on this one', async () => {
  // No command with this id was sent from here, so its failure concerns nobody on this device.
  await receive({ type: 'command_status', command_id: 'other', status: 'failed', error: 'Late' });
  expect(findTrouble(session.store.getState().commands)).toBeUndefined();
});

// Each way reaches the end by its own path: a frame, close code 1008, or a 404 to the check that
// waking starts.
test.each<[string, () => unknown]>([
  ['the cloud says so', () => receive({ type: 'session_revoked' })],
  ['the socket is refused', () => StubSocket.last.onclose({ code: 1008, reason: '' })],
  [
    'a page that has slept asks',
    () => {
      services.answer(SESSION, () => refusal('Gone', 404));
      return session.wake();
    },
  ],
])('nothing of the session stays when its link has ended and %s', async (_, end) => {
  await end();
  expect(session.store.getState()).toMatchObject({
    session: null,
    tasks: [],
    commands: [],
    problem: 'This link was revoked or has expired.',
  });
});

test('answers that arrive after the end of the link are ignored', async () => {
  const [sending, checking] = [heldAnswer(), heldAnswer()];
  services.answer(COMMANDS, () => sending.promise);
  services.answer(SESSION, () => checking.promise);
  // Both calls are under way when the link ends, so each finds the session over when its answer
  // comes. The late title must not bring the session back, nor the late command its entry.
  const late = [session.say('Add prices'), session.wake()];
  await settle();
  await receive({ type: 'session_revoked' });
  sending.give({ command_id: 'c', status: 'sent' });
  checking.give({ title: 'Alpha', status: 'active' });
  await Promise.all(late);
  expect(session.store.getState()).toMatchObject({ session: null, commands: [] });
});
