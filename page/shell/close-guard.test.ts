/*
 * Drives the close guard through a fake desktop host and checks what it answers, what it asks and
 * when it reports a failed save. Fake timers let the lookup limit pass without waiting. The later
 * tests leave the guard aside and check how running work is classified from the backend's answers,
 * including malformed ones.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import type { CloseRequest, CloseResponse } from '#bridge/records.ts';
import { registerPendingSaveGuard } from '#page/foundation/pending-save.ts';
import { getSpaceStore } from '#page/foundation/spaces/space-store.ts';
import { classifyActiveRuns, type ExecutionClass } from '#page/run-engine/find-active-runs.ts';
import { heldAnswer } from '#page/testing/services.ts';
import { type CloseQuestion, createCloseGuard } from './close-guard.ts';

/**
 * What the host was told, in order, as `intent: action`.
 */
const answers: string[] = [];
let question: CloseQuestion | null;
/**
 * Set when the guard subscribes, so it is usable only after `createCloseGuard` has run.
 */
let askToClose: (request: CloseRequest) => void;
const showSaveFailure = vi.fn();
const findActiveRuns = vi.fn<(signal: AbortSignal) => Promise<ExecutionClass>>();
let guard: ReturnType<typeof createCloseGuard>;

beforeEach(() => {
  vi.useFakeTimers();
  // The save test counts calls of `showSaveFailure`, so calls from earlier rows must not carry
  // over.
  vi.clearAllMocks();
  vi.spyOn(console, 'warn').mockReturnValue();
  vi.spyOn(console, 'error').mockReturnValue();
  answers.length = 0;
  question = null;
  guard = createCloseGuard({
    desktopApi: {
      onCloseRequest(listener) {
        askToClose = listener;
        return () => {};
      },
      respondToCloseRequest: ({ intent, action }: CloseResponse) =>
        void answers.push(`${intent}: ${action}`),
    },
    findActiveRuns,
    showQuestion: (next) => {
      question = next;
    },
    showSaveFailure,
  });
});
afterEach(() => {
  guard.stop();
  vi.useRealTimers();
});

/**
 * Queues the lookup's result before sending the request, because the guard starts the lookup
 * synchronously on receiving it. Advancing by 0 ms lets pending promises settle without reaching
 * the lookup limit.
 */
async function close(intent: CloseRequest['intent'], found: Promise<ExecutionClass>) {
  findActiveRuns.mockReturnValueOnce(found);
  askToClose({ intent });
  await vi.advanceTimersByTimeAsync(0);
}

test('the window closes without a question while nothing runs', async () => {
  await close('close-window', Promise.resolve('idle'));
  expect(answers).toEqual(['close-window: acknowledge', 'close-window: confirm']);
  expect(question).toBeNull();
});

test('work that runs is asked about, and the user decides', async () => {
  await close('quit-app', Promise.resolve('canonical-durable'));
  expect(question).toEqual({ intent: 'quit-app', executionClass: 'canonical-durable' });
  guard.cancel();
  await close('quit-app', Promise.resolve('mixed'));
  // Confirming clears the question first, so the `cancel` that follows finds none and sends no
  // second answer.
  guard.confirm();
  // The dialog closes after each answer.
  guard.cancel();
  // The confirmation is sent only after pending edits have been flushed, which is asynchronous.
  await vi.advanceTimersByTimeAsync(0);
  expect(answers).toEqual([
    'quit-app: acknowledge',
    'quit-app: cancel',
    'quit-app: acknowledge',
    'quit-app: confirm',
  ]);
  expect(question).toBeNull();
});

test('a backend that fails or takes too long is reported as such', async () => {
  await close('close-window', Promise.reject(new Error('500')));
  expect(question?.executionClass).toBe('unknown');

  const late = heldAnswer<ExecutionClass>();
  // The first question is still open here. A new request withdraws it without answering, which is
  // why `question` is null until the limit is reached.
  await close('close-window', late.promise);
  expect(question).toBeNull();
  // Equals the guard's own limit for the lookup; the two have to change together.
  await vi.advanceTimersByTimeAsync(2500);
  expect(question?.executionClass).toBe('unknown');
  // The race is already lost, so this `idle` must not close the window behind the open question.
  late.give('idle');
  await vi.advanceTimersByTimeAsync(0);
  expect(answers).toEqual(['close-window: acknowledge', 'close-window: acknowledge']);
});

test('only the newest request is answered', async () => {
  const first = heldAnswer<ExecutionClass>();
  await close('close-window', first.promise);
  await close('quit-app', Promise.resolve('legacy-stream'));
  // Had the first request still counted, this `idle` would have confirmed `close-window`.
  first.give('idle');
  await vi.advanceTimersByTimeAsync(5000);
  expect(question).toEqual({ intent: 'quit-app', executionClass: 'legacy-stream' });
  expect(answers).toEqual(['close-window: acknowledge', 'quit-app: acknowledge']);
});

// Each row gives the end of the test's name, how the save ends, the last action sent to the host
// and how often the user is told of a failure. A refused save and a rejected one must look the
// same to the host.
test.each<[string, () => Promise<boolean>, last: string, failures: number]>([
  ['saved first', async () => true, 'confirm', 0],
  ['kept with the window open when they are refused', async () => false, 'cancel', 1],
  ['kept with the window open when saving fails', () => Promise.reject(new Error()), 'cancel', 1],
])('unsaved edits are %s', async (_, flushSave, last, failures) => {
  const remove = registerPendingSaveGuard({ hasPendingChanges: () => true, flushSave });
  await close('close-window', Promise.resolve('idle'));
  // Unregistered before the assertions, so that a failing one cannot leave the pending edits
  // behind for later tests.
  remove();
  expect(answers).toEqual(['close-window: acknowledge', `close-window: ${last}`]);
  expect(showSaveFailure).toHaveBeenCalledTimes(failures);
});

/**
 * Answers by session id, typed loosely because some rows hold malformed ones.
 */
type Runs = Record<string, unknown>;
const NONE: unknown[] = [];
const BUSY = [{ status: 'waiting_for_user' }];

// `all` is the answer to a request without an id, and `single` holds the answers for particular
// sessions. `found` is part of the class or of the error message, and `asked` is the number of
// requests. With `all` null, 4 is the one request without an id plus one for each of `opened`, `a`
// and `b`, although `opened` is in both lists.
test.each<[string, all: unknown, single: Runs, legacyActive: boolean, string, asked: number]>([
  ['nothing runs', NONE, {}, false, 'idle', 2],
  ['a task streams in the page', NONE, {}, true, 'legacy-stream', 2],
  ['a run goes on', BUSY, {}, false, 'canonical-durable', 1],
  ['both', BUSY, {}, true, 'mixed', 1],
  ['the backend finds runs of single sessions only', NONE, { opened: BUSY }, false, 'canonical', 2],
  ['the backend only answers for single sessions', null, {}, false, 'idle', 4],
  ['one of those sessions is at work', null, { b: BUSY }, false, 'canonical-durable', 4],
  ['a filter is ignored', null, { a: [{ status: 'completed' }] }, false, 'ignored its', 4],
  ['an answer is damaged', null, { a: [{}] }, false, 'invalid status', 4],
  ['nothing is answered', null, { a: {} }, false, 'invalid response', 4],
])('when %s', async (_, all, single, legacyActive, found, asked) => {
  // A session that a row doesn't mention has no runs.
  const fetchRuns = vi.fn(async (id = '') => ({ runs: id ? (single[id] ?? NONE) : all }));
  const outcome = await classifyActiveRuns({
    openedIds: ['opened'],
    listedIds: ['opened', 'a', 'b'],
    legacyActive,
    signal: new AbortController().signal,
    fetchRuns,
  }).catch((error: Error) => error.message);
  // A rejection was turned into its message above, so one check covers classes and errors:
  // `canonical` matches `canonical-durable`.
  expect(outcome).toContain(found);
  expect(fetchRuns).toHaveBeenCalledTimes(asked);
});

test('nothing runs before the backend has started, whatever sessions there are', async () => {
  vi.useRealTimers();
  const { findActiveRuns } = await import('#page/run-engine/find-active-runs.ts');
  // Puts a project in the store, so that `idle` cannot merely come from having nothing to look up.
  getSpaceStore().upsertProjectMetas([{ id: 'p', name: 'Tea', spaceId: 'a' } as never]);
  expect(await findActiveRuns(new AbortController().signal)).toBe('idle');
});
