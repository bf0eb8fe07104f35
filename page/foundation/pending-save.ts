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

/** Every navigation that may leave unsaved edits goes through it. False: the action didn't run. */
export async function runAfterPendingSave(action: () => unknown): Promise<boolean> {
  if (!(await flushPendingSave())) return false;
  await action();
  return true;
}
