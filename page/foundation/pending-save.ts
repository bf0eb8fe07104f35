import { createStore } from 'zustand/vanilla';
import { noticeMovingOn, noticeTyping } from './moving-on.ts';

/** An editor whose changes must be saved before the user leaves it. */
interface PendingSaveGuard {
  hasPendingChanges(): boolean;
  /** False: not saved, so the page stays. */
  flushSave(): Promise<boolean>;
}

let guard: PendingSaveGuard | null = null;
let saving: Promise<boolean> | null = null;

/** At most one editor is open at a time. Returns a function that removes its guard. */
export function registerPendingSaveGuard(registered: PendingSaveGuard): () => void {
  guard = registered;
  // A save in progress belongs to the previous editor.
  saving = null;
  return () => {
    // Another editor may have opened before this one closed.
    if (guard === registered) guard = null;
  };
}

export async function flushPendingSave(): Promise<boolean> {
  if (!guard?.hasPendingChanges()) return true;
  if (saving) return saving;
  const current = guard.flushSave();
  saving = current;
  try {
    return await current;
  } finally {
    if (saving === current) saving = null;
  }
}

/** Whether a click waits until the edits are saved. */
export const leavingStore = createStore(() => ({ isWaiting: false }));

let latest: object | undefined;

/**
 * Every navigation that may leave unsaved edits goes through it. False: the action didn't run, because the
 * edits couldn't be saved, or because the user has typed, clicked elsewhere or moved on meanwhile.
 */
export async function runAfterPendingSave(action: () => unknown): Promise<boolean> {
  if (guard?.hasPendingChanges() && !(await isSavedInTime())) return false;
  await action();
  return true;
}

async function isSavedInTime(): Promise<boolean> {
  const click = {};
  latest = click;
  const hasMovedOn = noticeMovingOn();
  const hasTyped = noticeTyping('input');
  leavingStore.setState({ isWaiting: true });
  try {
    return (await flushPendingSave()) && latest === click && !hasTyped() && !hasMovedOn();
  } finally {
    if (latest === click) leavingStore.setState({ isWaiting: false });
  }
}
