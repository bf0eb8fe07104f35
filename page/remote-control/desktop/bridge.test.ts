/*
 * Plays the cloud against startBridge() and checks which readiness it reports, when it closes the
 * socket and which commands it carries out. The fake openSocket() keeps the options it is given,
 * so a test sends frames and closings by calling onFrame() and onClose() itself. Each test gets a
 * newly started bridge, while the mocks are shared and only cleared.
 */
import { beforeEach, expect, test, vi } from 'vitest';
import type { RemoteCommand } from '#api/remote-control.ts';
import type { openLiveSocket } from '#page/foundation/requests/live-socket.ts';
import { settle } from '#page/testing/services.ts';
import { startBridge } from './bridge.ts';
import type { CommandHandler } from './command-handler.ts';
import { getLastBridgeError, waitForRemoteControlBridge } from './readiness.ts';

const handle = vi.fn(async () => ({ status: 'acknowledged' as const }));
const pending = vi.fn(async (): Promise<RemoteCommand[]> => []);
const restoreMessages = vi.fn(async () => {});
let stop: () => void;
/**
 * Filled while startBridge() runs, since it opens its socket at once, so each test can use it from
 * its first line.
 */
let options: Parameters<typeof openLiveSocket>[0];
const socket = { send: vi.fn(() => true), succeeded: vi.fn(), reconnect: vi.fn(), close: vi.fn() };

beforeEach(() => {
  vi.clearAllMocks();
  vi.stubGlobal('window', new EventTarget());
  for (const method of ['log', 'error'] as const) {
    vi.spyOn(console, method).mockImplementation(() => {});
  }
  stop = startBridge({
    token: 't',
    commands: { handle } as unknown as CommandHandler,
    outbox: { flush: async () => {} },
    inbox: { pending },
    restoreMessages,
    openSocket(given) {
      options = given;
      return socket;
    },
  });
});

const OTHER_OWNER = { type: 'error', code: 'device_owner_mismatch' };

test('a new link waits until the cloud knows the desktop', async () => {
  const wait = waitForRemoteControlBridge();
  // This code counts as one that may pass, so the wait must go on until 'connected' arrives.
  options.onFrame({ type: 'error', code: 'busy' });
  options.onFrame({ type: 'connected' });
  expect(await wait).toBe(true);
  expect(getLastBridgeError()).toBeNull();
  expect(await waitForRemoteControlBridge()).toBe(true);
  options.onClose({ code: 1006, reason: '' });
  expect(await waitForRemoteControlBridge(1)).toBe(false);
});

// The last column holds the closings expected from the bridge. It has to close the socket itself
// after an error frame, but not after code 1008, which reports a socket that is already closed.
test.each<[string, () => unknown, string, unknown[][]]>([
  [
    'the desktop belongs to another account',
    () => options.onFrame(OTHER_OWNER),
    'device_owner_mismatch',
    [[1000, 'device_owner_mismatch']],
  ],
  [
    'the cloud refuses it',
    () => expect(options.onClose({ code: 1008, reason: 'No' })).toBe(true),
    'bridge_policy_rejected',
    [],
  ],
])('the wait for the desktop ends when %s', async (_, refuse, code, closings) => {
  const wait = waitForRemoteControlBridge(60_000);
  refuse();
  expect(await wait).toBe(false);
  expect(getLastBridgeError()).toMatchObject({ code, retryable: false });
  expect(socket.close.mock.calls).toEqual(closings);
});

test('a refusal that may pass leaves the socket as it is', () => {
  // A retryable flag in the frame goes before the default for its code, which would be false here.
  options.onFrame({ ...OTHER_OWNER, retryable: true });
  expect(getLastBridgeError()?.retryable).toBe(true);
  expect(socket.close).not.toHaveBeenCalled();
});

test('commands that waited for the desktop are not carried out once it is signed out', async () => {
  pending.mockResolvedValueOnce([{ id: 'a', type: 'stop' }]);
  options.onFrame({ type: 'connected' });
  // Runs before the catch-up gets past its first await. The inbox is therefore still asked, and
  // the command must be dropped when its turn in the queue comes.
  stop();
  await settle();
  expect(pending).toHaveBeenCalled();
  expect(handle).not.toHaveBeenCalled();
  expect(restoreMessages).not.toHaveBeenCalled();
});
