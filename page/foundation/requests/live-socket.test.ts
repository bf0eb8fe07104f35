/*
 * Tests the reconnecting socket with fake timers and a stub in place of the browser's WebSocket.
 * Each stub adds itself to `sockets`, so the list's length tells how many connections were
 * attempted, and `closed` collects the codes that `onClose` received. `open` empties both lists
 * and installs the fakes, so a test calls it before it looks at either.
 */
import { afterEach, expect, test, vi } from 'vitest';
import { GrowingPause } from './growing-pause.ts';
import { openLiveSocket } from './live-socket.ts';

const sockets: StubSocket[] = [];

class StubSocket {
  /**
   * The live socket compares `readyState` with `WebSocket.OPEN`, which is this constant while the
   * stub is installed.
   */
  static readonly OPEN = 1;
  readyState = 0;
  sent: unknown[] = [];
  onopen = () => {};
  onclose = (_: { code: number; reason: string }) => {};

  constructor() {
    sockets.push(this);
  }
  send = (text: string) => void this.sent.push(JSON.parse(text));
  close = () => this.onclose({ code: 1006, reason: '' });
  open(): void {
    this.readyState = StubSocket.OPEN;
    this.onopen();
  }
}

afterEach(() => {
  vi.useRealTimers();
  vi.unstubAllGlobals();
});

const closed: number[] = [];

function open() {
  for (const list of [sockets, closed]) list.length = 0;
  vi.useFakeTimers();
  vi.stubGlobal('WebSocket', StubSocket);
  return openLiveSocket({
    name: 'Test',
    address: async () => 'ws://cloud',
    subscribe: () => ({ type: 'subscribe' }),
    onFrame() {},
    onClose({ code }) {
      closed.push(code);
      // Code 1008 counts as final here; after other codes the socket tries again.
      return code === 1008;
    },
    pause: new GrowingPause(1000, 3000),
  });
}

test('a page that the user has left has no connection, until the user comes back', async () => {
  const page = new EventTarget();
  vi.stubGlobal('addEventListener', page.addEventListener.bind(page));
  vi.stubGlobal('removeEventListener', page.removeEventListener.bind(page));
  const leave = () => page.dispatchEvent(new Event('pagehide'));
  const comeBack = async () => {
    // Without `persisted` the page counts as shown for the first time, and nothing reconnects.
    page.dispatchEvent(Object.assign(new Event('pageshow'), { persisted: true }));
    await vi.advanceTimersByTimeAsync(0);
  };
  const live = open();
  await vi.advanceTimersByTimeAsync(0);
  sockets[0]?.open();
  leave();
  // Just one code: the stub also reports 1006 when closed, but by then the live socket has let go
  // of it.
  expect(closed).toEqual([1001]);
  await vi.advanceTimersByTimeAsync(60_000);
  expect(sockets).toHaveLength(1);
  await comeBack();
  expect(sockets).toHaveLength(2);

  // Closing removes the page listeners too, so coming back opens no third socket.
  live.close();
  leave();
  await comeBack();
  expect(sockets).toHaveLength(2);
});

test('reconnects after longer and longer pauses, until a connection succeeds', async () => {
  const live = open();
  const secondsUntilBack = async () => {
    const { length } = sockets;
    sockets.at(-1)?.close();
    let seconds = 0;
    for (; sockets.length === length; seconds += 1) await vi.advanceTimersByTimeAsync(1000);
    return seconds;
  };
  // Lets the awaited address resolve, so that the first socket exists.
  await vi.advanceTimersByTimeAsync(0);
  // The pauses are 1000, 2000 and then 3000 ms, because 4000 exceeds the limit.
  for (const seconds of [1, 2, 3]) expect(await secondsUntilBack()).toBe(seconds);
  expect(live.send({ type: 'lost' })).toBe(false);

  sockets.at(-1)?.open();
  // Opening alone doesn't reset the pause; without this call the next one would be 3 seconds
  // again.
  live.succeeded();
  await vi.advanceTimersByTimeAsync(30_000);
  expect(sockets.at(-1)?.sent).toEqual([{ type: 'subscribe' }, { type: 'ping' }]);
  expect(await secondsUntilBack()).toBe(1);

  sockets.at(-1)?.onclose({ code: 1008, reason: '' });
  await vi.advanceTimersByTimeAsync(60_000);
  // The first socket, three after failures and one after the success; the final close adds none.
  expect(sockets).toHaveLength(5);
});
