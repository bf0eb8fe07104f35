/*
 * Holds the state of an update in one store, which components read through a hook and other code
 * directly. An update normally goes from idle through checking, available, downloading and
 * downloaded to installing. `setDownloading` and `setInstalling` don't look at the phase before,
 * so the functions that start these steps check it first. Those functions ask the host to act and
 * turn a failure into the error phase.
 */
import { useStore } from 'zustand';
import { createStore } from 'zustand/vanilla';
import type { DesktopIpc } from '#bridge/contract.ts';
import { translate } from '../texts/translation.ts';

interface UpdateState {
  phase: 'idle' | 'checking' | 'available' | 'downloading' | 'downloaded' | 'installing' | 'error';
  /** 0 to 100. */
  progress: number;
  newVersion: string | null;
  errorMessage: string | null;
}

interface UpdateStore extends UpdateState {
  setChecking(): void;
  setAvailable(newVersion?: string): void;
  setIdle(): void;
  setDownloading(): void;
  setProgress(percent: number): void;
  setDownloaded(): void;
  setInstalling(): void;
  setError(message?: string): void;
}

const START: UpdateState = { phase: 'idle', progress: 0, newVersion: null, errorMessage: null };

/** A new version of the application, which the host finds, downloads and installs. */
export const updateStore = createStore<UpdateStore>()((set, get) => ({
  ...START,
  setChecking() {
    // Beginning to watch must not hide a download or an error that is already shown.
    if (get().phase === 'idle') set({ phase: 'checking' });
  },
  setAvailable(newVersion) {
    // A repeated notice would otherwise reset the progress and offer the download again.
    if (isDownloaded()) return;
    // Read before `START` clears it, so that a notice without a version keeps the one already
    // known.
    const { newVersion: known } = get();
    set({ ...START, phase: 'available', newVersion: newVersion ?? known });
  },
  setIdle: () => set(START),
  setDownloading: () => set({ phase: 'downloading', progress: 0, errorMessage: null }),
  setProgress: (percent) =>
    set(({ phase }) => ({
      // The last progress may arrive after the download has ended.
      phase: phase === 'downloaded' ? phase : 'downloading',
      progress: Math.min(100, Math.max(0, percent)),
      errorMessage: null,
    })),
  setDownloaded: () => set({ phase: 'downloaded', progress: 100, errorMessage: null }),
  setInstalling: () => set({ phase: 'installing', errorMessage: null }),
  // An empty message counts as none. The text is stored as a string, so it stays in the language
  // of this moment.
  setError: (message) =>
    set({ phase: 'error', errorMessage: message || translate('layout.update-failed') }),
}));

export function useUpdateStore<Selected>(select: (state: UpdateStore) => Selected): Selected {
  return useStore(updateStore, select);
}

export function isDownloaded(): boolean {
  const { phase } = updateStore.getState();
  return phase === 'downloaded' || phase === 'installing';
}

/** False when nothing was started. */
export async function startUpdateDownload(desktopIpc?: DesktopIpc): Promise<boolean> {
  const { phase, setDownloading } = updateStore.getState();
  // The error phase passes, so a failed download can be tried again.
  if (!desktopIpc || phase === 'downloading' || phase === 'installing') return false;
  // Set before the host is asked, so that a second call during the wait is turned away.
  setDownloading();
  return start(() => desktopIpc.invoke('begin-update-download'));
}

/** False when nothing was started; else the application ends soon. */
export async function installUpdateAndRestart(desktopIpc?: DesktopIpc): Promise<boolean> {
  const { phase, setInstalling } = updateStore.getState();
  // After a failed installation the phase is `error`, so the way back here leads through a new
  // download.
  if (!desktopIpc || phase !== 'downloaded') return false;
  setInstalling();
  return start(() => desktopIpc.invoke('install-update-and-quit'));
}

/** False when it failed; the store then says why. */
async function start(step: () => Promise<unknown>): Promise<boolean> {
  try {
    // Success leaves the phase alone: that a download is complete is told by `setDownloaded`, not
    // by this call's return.
    await step();
    return true;
  } catch (error) {
    updateStore.getState().setError((error as Error).message);
    return false;
  }
}
