/*
 * Plays the host to test the store together with its watcher. `tell` sends a notice to the
 * listener registered under a name, and `invoke` records what is asked of the host. The store
 * outlives a test, so its first state and an empty session storage are put back before each one.
 */
import { beforeEach, expect, test, vi } from 'vitest';
import type { DesktopIpc } from '#bridge/contract.ts';
import { memoryStorage } from '#page/testing/memory-storage.ts';
import { installUpdateAndRestart, startUpdateDownload, updateStore } from './update-store.ts';
import { watchUpdates } from './watch-updates.ts';

const listeners = new Map<string, (event: object, payload?: object) => void>();
const invoke = vi.fn<(name: string) => Promise<unknown>>();
const desktopIpc = {
  invoke,
  // One listener for each name is enough, as `watchUpdates` registers each notice once and the
  // tests don't have two watchers at a time.
  on: (name: string, listener: never) => listeners.set(name, listener),
  off: (name: string) => listeners.delete(name),
} as unknown as DesktopIpc;

const tell = (name: string, payload?: object) => listeners.get(name)?.({}, payload);
const phase = () => updateStore.getState().phase;

beforeEach(() => {
  vi.resetAllMocks();
  invoke.mockResolvedValue(null);
  vi.stubGlobal('sessionStorage', memoryStorage());
  updateStore.setState(updateStore.getInitialState(), true);
});

test('a new version is downloaded by itself once in a session, and installed on request', async () => {
  const stop = watchUpdates(desktopIpc);
  expect(phase()).toBe('checking');
  tell('update-available', { update: true, newVersion: '2.0' });
  // Nothing has to be awaited: the notice changes the store, whose subscriber asks the host at
  // once.
  expect(invoke).toHaveBeenLastCalledWith('begin-update-download');
  tell('update-progress', { percent: 130 });
  expect(updateStore.getState()).toMatchObject({ phase: 'downloading', progress: 100 });
  expect(await installUpdateAndRestart(desktopIpc)).toBe(false);
  tell('update-downloaded');
  // Notices that come late must not undo a finished download.
  tell('update-progress', { percent: 99 });
  tell('update-available', { update: false });
  expect(phase()).toBe('downloaded');
  expect(await installUpdateAndRestart(desktopIpc)).toBe(true);
  stop();
  expect(listeners.size).toBe(0);

  // The store starts over, but the session storage still holds the mark of the first download. The
  // new version is therefore only offered.
  updateStore.getState().setIdle();
  watchUpdates(desktopIpc);
  tell('update-available', { update: true });
  expect(phase()).toBe('available');
});

test('a failed download is reported and can be tried again', async () => {
  invoke.mockRejectedValueOnce(new Error('No space'));
  expect(await startUpdateDownload(desktopIpc)).toBe(false);
  expect(updateStore.getState()).toMatchObject({ phase: 'error', errorMessage: 'No space' });
  expect(await startUpdateDownload(desktopIpc)).toBe(true);
  // The host has answered, but no notice has ended the download, so the phase still refuses
  // another.
  expect(await startUpdateDownload(desktopIpc)).toBe(false);
});

test('no new version, or a check that fails, leaves nothing behind', async () => {
  // The first call is the check itself. Its failure leads back to idle, not to an error.
  invoke.mockRejectedValueOnce(new Error('offline'));
  watchUpdates(desktopIpc);
  await vi.waitFor(() => expect(phase()).toBe('idle'));
});
