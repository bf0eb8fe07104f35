import { useStore } from 'zustand';
import { createStore } from 'zustand/vanilla';

/** A file that is still being uploaded or saved. */
export interface PendingFile {
  id: string;
  name: string;
  /** Gives it up, whatever has become of it. */
  remove(): void;
}

const NONE: readonly PendingFile[] = [];

/** Keyed by draft, because the user may leave its composer and return before an upload ends. */
const pending = createStore<Record<string, readonly PendingFile[]>>()(() => ({}));
const keepPage = (event: Event) => event.preventDefault();
let count = 0;

pending.subscribe((all) => {
  const isAny = Object.values(all).some((files) => files.length > 0);
  // A page that is closed or reloaded now would lose the file.
  if (isAny) window.addEventListener('beforeunload', keepPage);
  else window.removeEventListener('beforeunload', keepPage);
});

export function usePendingFiles(draftId: string): readonly PendingFile[] {
  return useStore(pending, (all) => all[draftId] ?? NONE);
}

/** Shows the file as pending until `end` is called, or until the user removes it, which aborts `removed`. */
export function addPendingFile(draftId: string, name: string) {
  const change = (next: (files: readonly PendingFile[]) => readonly PendingFile[]) =>
    pending.setState((all) => ({ [draftId]: next(all[draftId] ?? NONE) }));
  count += 1;
  const id = `pending-${count}`;
  const removal = new AbortController();
  const end = () => change((files) => files.filter((file) => file.id !== id));
  const remove = () => {
    removal.abort();
    end();
  };
  change((files) => [...files, { id, name, remove }]);
  return { removed: removal.signal, end };
}

/** Resolves when the draft has all its files. Null if it has them already. */
export function untilNonePending(draftId: string): Promise<void> | null {
  const isPending = () => Boolean(pending.getState()[draftId]?.length);
  if (!isPending()) return null;
  return new Promise((resolve) => {
    const stop = pending.subscribe(() => {
      if (isPending()) return;
      stop();
      resolve();
    });
  });
}
