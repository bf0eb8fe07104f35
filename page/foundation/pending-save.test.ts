import { describe, expect, test, vi } from 'vitest';
import { registerPendingSaveGuard, runAfterPendingSave } from './pending-save.ts';

describe('unsaved edits', () => {
  function editor(saved: boolean) {
    const flushSave = vi.fn(async () => saved);
    const unregister = registerPendingSaveGuard({ hasPendingChanges: () => true, flushSave });
    return { flushSave, unregister };
  }

  test('are saved once, however many callers want to leave', async () => {
    const { flushSave, unregister } = editor(true);
    const leave = vi.fn();
    expect(await Promise.all([runAfterPendingSave(leave), runAfterPendingSave(leave)])).toEqual([
      true,
      true,
    ]);
    expect(flushSave).toHaveBeenCalledOnce();
    expect(leave).toHaveBeenCalledTimes(2);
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
    expect(await runAfterPendingSave(() => {})).toBe(false);
    newer.unregister();
  });
});
