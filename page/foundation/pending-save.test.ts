// @vitest-environment jsdom
import { describe, expect, test, vi } from 'vitest';
import { leavingStore, registerPendingSaveGuard, runAfterPendingSave } from './pending-save.ts';

describe('unsaved edits', () => {
  // An editor that always has unsaved edits; `saved` is what its attempt to save them reports.
  // Each test must unregister it, because the guard is shared by the whole module.
  function editor(saved: boolean) {
    const flushSave = vi.fn(async () => saved);
    const unregister = registerPendingSaveGuard({ hasPendingChanges: () => true, flushSave });
    return { flushSave, unregister };
  }

  test('are saved once, however often the user clicks, and the last click counts', async () => {
    const { flushSave, unregister } = editor(true);
    const leave = vi.fn();
    // Both clicks come before the save ends, so they share it. The second one replaces the first
    // as the latest, which is why the first gives false.
    expect(await Promise.all([runAfterPendingSave(leave), runAfterPendingSave(leave)])).toEqual([
      false,
      true,
    ]);
    expect(flushSave).toHaveBeenCalledOnce();
    expect(leave).toHaveBeenCalledOnce();
    unregister();
  });

  test('keep a user there who types on while they are being saved', async () => {
    const { unregister } = editor(true);
    const leave = vi.fn();
    const leaving = runAfterPendingSave(leave);
    expect(leavingStore.getState().isWaiting).toBe(true);
    // The call above has run up to its first await, so it is listening already when this event
    // comes.
    document.dispatchEvent(new InputEvent('input'));
    expect(await leaving).toBe(false);
    expect(leave).not.toHaveBeenCalled();
    expect(leavingStore.getState().isWaiting).toBe(false);
    unregister();
  });

  test('that can’t be saved keep the page where it is', async () => {
    const { unregister } = editor(false);
    const leave = vi.fn();
    expect(await runAfterPendingSave(leave)).toBe(false);
    expect(leave).not.toHaveBeenCalled();
    unregister();
    expect(await runAfterPendingSave(leave)).toBe(true);
  });

  test('of a newer editor are still guarded when the older one closes', async () => {
    const older = editor(true);
    const newer = editor(false);
    older.unregister();
    // The newer editor can't save, so false shows that its guard is still asked.
    expect(await runAfterPendingSave(() => {})).toBe(false);
    newer.unregister();
  });
});
