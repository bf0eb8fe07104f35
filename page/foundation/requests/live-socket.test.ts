import { afterEach, expect, test, vi } from 'vitest';
import { GrowingPause } from './growing-pause.ts';
import { openLiveSocket } from './live-socket.ts';

const sockets: StubSocket[] = [];

class StubSocket {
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

test('reconnects after longer and longer pauses, until a connection succeeds', async () => {
  vi.useFakeTimers();
  vi.stubGlobal('WebSocket', StubSocket);
  const live = openLiveSocket({
    name: 'Test',
    address: async () => 'ws://cloud',
    subscribe: () => ({ type: 'subscribe' }),
    onFrame() {},
    onClose: ({ code }) => code === 1008,
    pause: new GrowingPause(1000, 3000),
  });
  const secondsUntilBack = async () => {
    const { length } = sockets;
    sockets.at(-1)?.close();
    let seconds = 0;
    for (; sockets.length === length; seconds += 1) await vi.advanceTimersByTimeAsync(1000);
    return seconds;
  };
  await vi.advanceTimersByTimeAsync(0);
  for (const seconds of [1, 2, 3]) expect(await secondsUntilBack()).toBe(seconds);
  expect(live.send({ type: 'lost' })).toBe(false);

  sockets.at(-1)?.open();
  live.succeeded();
  await vi.advanceTimersByTimeAsync(30_000);
  expect(sockets.at(-1)?.sent).toEqual([{ type: 'subscribe' }, { type: 'ping' }]);
  expect(await secondsUntilBack()).toBe(1);

  sockets.at(-1)?.onclose({ code: 1008, reason: '' });
  await vi.advanceTimersByTimeAsync(60_000);
  expect(sockets).toHaveLength(5);
});
