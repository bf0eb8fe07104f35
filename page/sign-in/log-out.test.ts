/*
 * Checks the order of the steps in `logOut`. Stubs of the save, the two stores and the desktop
 * bridge each add their name to one shared list, which the tests compare with the expected order.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { authStore } from '#page/foundation/account/auth-store.ts';
import { installationStore } from '#page/foundation/installation/installation-store.ts';
import { registerPendingSaveGuard } from '#page/foundation/pending-save.ts';
import { logOut } from './log-out.ts';

/**
 * `vi.hoisted` runs before the imports, so the global `desktopApi` is there when the modules load.
 */
const steps = vi.hoisted(() => {
  const taken: string[] = [];
  const restartBackend = async () => void taken.push('stop the tasks');
  vi.stubGlobal('desktopApi', { restartBackend });
  return taken;
});
const flushSave = vi.fn<() => Promise<boolean>>();
let removeGuard: () => void;

beforeEach(() => {
  steps.length = 0;
  for (const level of ['log', 'warn'] as const) vi.spyOn(console, level).mockReturnValue();
  const logout = () => {
    steps.push('end the session');
    authStore.setState({ token: null });
  };
  authStore.setState({ token: 't', logout });
  installationStore.setState({ reset: () => void steps.push('wait for the backend again') });
  removeGuard = registerPendingSaveGuard({ hasPendingChanges: () => true, flushSave });
});
afterEach(() => removeGuard());

test('signing out saves, ends the session and only then the tasks, once for two clicks', async () => {
  // `push` returns the new length, so this records the step and reports success: 1 > 0.
  flushSave.mockImplementation(async () => steps.push('save') > 0);
  // The slower call finds no token left and returns true without repeating the steps.
  expect(await Promise.all([logOut(), logOut()])).toEqual([true, true]);
  expect(steps).toEqual([
    'save',
    'wait for the backend again',
    'end the session',
    'stop the tasks',
  ]);
});

test('nobody is signed out of edits that could not be saved', async () => {
  flushSave.mockResolvedValue(false);
  expect(await logOut()).toBe(false);
  expect(steps).toEqual([]);
});
