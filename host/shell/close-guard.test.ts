/*
 * Plays the page's side against a close guard on fake time: the tests request a close, answer or
 * fail to answer it, and look at what reaches `ask` and `proceed`. Each test gets a fresh guard,
 * so no pending request carries over, while the two mocks are shared and cleared. The guard reads
 * `pageReady` through a closure, so a test can change it halfway.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { createCloseGuard } from './close-guard.ts';

const ask = vi.fn();
const proceed = vi.fn();
let pageReady: boolean;
let guard: ReturnType<typeof createCloseGuard>;

beforeEach(() => {
  vi.useFakeTimers();
  vi.clearAllMocks();
  pageReady = true;
  guard = createCloseGuard({ isPageReady: () => pageReady, ask, proceed });
});
afterEach(() => {
  vi.useRealTimers();
});

test('a page that does not listen is not asked', () => {
  pageReady = false;
  guard.requestClose('close-window');
  expect(ask).not.toHaveBeenCalled();
  expect(proceed).toHaveBeenCalledExactlyOnceWith('close-window');
});

test('a page that hangs keeps the window open for 5 s, but one that has acknowledged as long as it likes', () => {
  guard.requestClose('close-window');
  vi.advanceTimersByTime(4999);
  expect(proceed).not.toHaveBeenCalled();
  vi.advanceTimersByTime(1);
  expect(proceed).toHaveBeenCalledExactlyOnceWith('close-window');

  guard.requestClose('quit-app');
  // Acknowledging stops the 5 s timer but leaves the request pending, which is why the
  // confirmation an hour later still counts.
  guard.respond({ intent: 'quit-app', action: 'acknowledge' });
  vi.advanceTimersByTime(3_600_000);
  expect(proceed).toHaveBeenCalledTimes(1);
  guard.respond({ intent: 'quit-app', action: 'confirm' });
  expect(proceed).toHaveBeenLastCalledWith('quit-app');
});

test('a cancelled close leaves the window open, and the user can ask again', () => {
  guard.requestClose('close-window');
  guard.respond({ intent: 'close-window', action: 'cancel' });
  // The cancel has already cleared the pending intent, so this late confirmation matches nothing
  // and is ignored.
  guard.respond({ intent: 'close-window', action: 'confirm' });
  vi.advanceTimersByTime(60_000);
  expect(proceed).not.toHaveBeenCalled();

  guard.requestClose('close-window');
  expect(ask).toHaveBeenCalledTimes(2);
});

test('quitting replaces closing the window; other repeats change nothing', () => {
  guard.requestClose('close-window');
  guard.requestClose('close-window');
  vi.advanceTimersByTime(4000);
  // Quitting outranks the pending window close: the old timer is cleared and a new one starts at 4
  // s. Had the first survived, it would fire at 5 s, within the 4999 ms wait below; the new one is
  // due at 9 s.
  guard.requestClose('quit-app');
  guard.requestClose('close-window');
  guard.requestClose('quit-app');
  expect(ask.mock.calls).toEqual([[{ intent: 'close-window' }], [{ intent: 'quit-app' }]]);

  // Answering the first request doesn't affect the second, which has its own timer.
  guard.respond({ intent: 'close-window', action: 'confirm' });
  vi.advanceTimersByTime(4999);
  expect(proceed).not.toHaveBeenCalled();
  vi.advanceTimersByTime(1);
  expect(proceed).toHaveBeenCalledExactlyOnceWith('quit-app');
});

test('a crash of the asked page confirms, a reload drops the request', () => {
  // With nothing pending, a crash must not close anything.
  guard.pageCrashed();
  expect(proceed).not.toHaveBeenCalled();

  guard.requestClose('close-window');
  guard.pageReloaded();
  vi.advanceTimersByTime(60_000);
  guard.pageCrashed();
  expect(proceed).not.toHaveBeenCalled();

  guard.requestClose('quit-app');
  guard.respond({ intent: 'quit-app', action: 'acknowledge' });
  // The acknowledgement has stopped the timer, so without the crash signal nothing would end this
  // wait.
  guard.pageCrashed();
  expect(proceed).toHaveBeenCalledExactlyOnceWith('quit-app');
});

test('a page that stopped listening with a question open does not lock the user in', () => {
  guard.requestClose('close-window');
  guard.respond({ intent: 'close-window', action: 'acknowledge' });
  pageReady = false;
  // A repeat is normally ignored while a request is pending, but readiness is checked before that.
  guard.requestClose('close-window');
  expect(proceed).toHaveBeenCalledExactlyOnceWith('close-window');
});
