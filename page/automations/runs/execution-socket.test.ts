/*
 * Tests the execution socket against a fake WebSocket and fake timers: the pace of reconnects,
 * refusals, unanswered pings and stopping. The setup opens a subscription for every test, gathers
 * the connections in sockets and the error toasts in notices. The tests then play the server
 * through the newest socket.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { authStore } from '#page/foundation/account/auth-store.ts';
import { toast } from '#page/kit/components/toaster.tsx';
import { triggerReconnect, triggerStore } from '../trigger-store.ts';
import { type ExecutionSocket, openExecutionSocket } from './execution-socket.ts';

const SECOND = 1000;

/**
 * The code under test sets the handlers and calls send and close; open, say and end act for the
 * server.
 */
class Socket {
  static readonly OPEN = 1;
  readyState = 0;
  sent: { type: string }[] = [];
  closedWith?: number;
  onopen?: () => void;
  onmessage?: (message: { data: string }) => void;
  onclose?: ((end: { code: number; reason: string }) => void) | null;

  constructor() {
    sockets.push(this);
  }
  send(text: string): void {
    this.sent.push(JSON.parse(text));
  }
  /**
   * Only records the code. It doesn't call onclose, so a close by the page brings no close event
   * here.
   */
  close(code = 1000): void {
    this.closedWith = code;
  }
  /**
   * Opening alone doesn't make the status connected. The frame that follows does.
   */
  open(): void {
    this.readyState = Socket.OPEN;
    this.onopen?.();
    this.say({ type: 'connected' });
  }
  say(frame: object): void {
    this.onmessage?.({ data: JSON.stringify(frame) });
  }
  end(code: number, reason = ''): void {
    this.onclose?.({ code, reason });
  }
}

let sockets: Socket[];
let subscription: ExecutionSocket;
let notices: string[];

const last = () => sockets.at(-1) as Socket;
const status = () => triggerStore.getState().wsConnectionStatus;
const wait = (seconds: number) => vi.advanceTimersByTimeAsync(seconds * SECOND);

beforeEach(async () => {
  sockets = [];
  notices = [];
  vi.useFakeTimers();
  vi.stubGlobal('window', new EventTarget());
  vi.stubGlobal('WebSocket', Socket);
  vi.stubGlobal('fetch', async () => Response.json({}));
  for (const level of ['error', 'warn'] as const) vi.spyOn(console, level).mockReturnValue();
  vi.spyOn(toast, 'error').mockImplementation((text) => notices.push(String(text)));
  subscription = openExecutionSocket('token', () => {});
  // Lets the first socket come into being, which last() relies on.
  await wait(0.1);
});
afterEach(() => {
  // Has to come before the globals are restored, because stop removes a listener from the stubbed
  // window.
  subscription.stop();
  vi.useRealTimers();
  vi.unstubAllGlobals();
  vi.restoreAllMocks();
});

test('a lost connection is tried again at growing intervals, without end', async () => {
  last().open();
  expect(last().sent).toMatchObject([{ type: 'subscribe', auth_token: 'token' }]);
  // Each value is the fixed 5 seconds plus a pause that doubles: 1, 2, 4, 8 and 16. The loop
  // checks just before and just at the due time.
  for (const seconds of [6, 7, 9, 13, 21]) {
    const before = sockets.length;
    last().end(1006);
    expect(status()).toBe('disconnected');
    await wait(seconds - 0.1);
    expect(sockets).toHaveLength(before);
    await wait(0.1);
    expect(sockets).toHaveLength(before + 1);
  }
  expect(notices).toEqual([]);
  // From the sixth loss on the pause is a minute, and only the sixth shows the notice. One socket
  // at the start, five quick retries and two slow ones make eight.
  last().end(1006);
  await wait(60);
  last().end(1006);
  await wait(60);
  expect(sockets).toHaveLength(8);
  expect(notices).toEqual(['Lost connection to the task listener. Reconnecting…']);

  last().end(1006);
  triggerReconnect();
  await wait(0.2);
  last().open();
  expect(status()).toBe('connected');
});

// The second case has an ordinary code and is recognised by the "auth" in its reason.
test.each([
  [1008, ''],
  [1006, 'Unauthorized'],
])('a refused connection (%d %s) is only tried again by the user', async (code, reason) => {
  last().end(code, reason);
  // Ten times the longest pause, so an automatic retry would have shown up.
  await wait(600);
  expect(sockets).toHaveLength(1);
  expect(notices).toEqual(["Couldn't sign in to the task listener. Try reconnecting."]);
});

test('a connection that is refused because the login has expired leads to a new login', async () => {
  authStore.setState({ token: 'token' });
  // The 401 clears the token, and this listener then stops the subscription. The refusal therefore
  // finds it stopped and shows no notice.
  const stopFollowing = authStore.subscribe(() => subscription.stop());
  vi.stubGlobal('fetch', async () => new Response(null, { status: 401 }));
  last().end(1008);
  await wait(1);
  stopFollowing();
  expect(authStore.getState().token).toBeNull();
  expect(notices).toEqual([]);
});

test('a connection is unhealthy without an answer, and replaced after a second one', async () => {
  last().open();
  // The ping goes out at 120 seconds and may stay unanswered for 10.
  await wait(130);
  expect(status()).toBe('unhealthy');
  last().say({ type: 'pong' });
  expect(status()).toBe('connected');
  // Now at 370 seconds: the ping at 240 got no answer, and the one at 360 found the status
  // unhealthy and reconnected.
  await wait(240);
  expect(sockets[0]?.closedWith).toBe(1000);
  expect(sockets).toHaveLength(2);
});

test('nothing reconnects after the user has signed out', async () => {
  last().open();
  subscription.stop();
  await wait(600);
  expect(last().closedWith).toBe(1000);
  expect(sockets).toHaveLength(1);
});
