/*
 * Keeps one state for two things that follow each other: installing what the agent backend needs,
 * and waiting until that backend is ready. `performInstallation` goes from "installing" to
 * "waiting-backend", or to "error". It doesn't reach "completed" by itself: that takes a separate
 * call of `setSuccess`, which also ends the waiting in `waitForBackendReadiness`. Without a
 * `desktopApi`, `performInstallation` and `retryBackend` return at once. The hook and the waiting
 * function share the one store that is made when the module loads.
 */
import { useStore } from 'zustand';
import { subscribeWithSelector } from 'zustand/middleware';
import { createStore } from 'zustand/vanilla';
import type { InstallationLog } from '#bridge/records.ts';
import { getHost, type Host } from '../host.tsx';
import { translate } from '../texts/translation.ts';

interface InstallationState {
  /** "waiting-backend": everything is installed, and the agent backend is starting. */
  state: 'idle' | 'installing' | 'waiting-backend' | 'completed' | 'error';
  /** 0 to 100. */
  progress: number;
  logs: (InstallationLog & { timestamp: number })[];
  /**
   * Set when the installation failed, while `backendError` is set when the backend did. Both go
   * with the state "error", so the field tells which of the two retries fits.
   */
  error?: string;
  backendError?: string;
  /** Whether the installation screen was asked for. */
  isVisible: boolean;
  isBackendReady: boolean;
}

export interface InstallationStore extends InstallationState {
  startInstallation(): void;
  addLog(log: InstallationLog): void;
  setWaitingBackend(): void;
  setSuccess(): void;
  setError(error: string): void;
  setBackendError(error: string): void;
  /** Installs what is missing, then waits for the backend. */
  performInstallation(): Promise<void>;
  retryInstallation(): Promise<void>;
  /** The host's notice then says whether it is ready. */
  retryBackend(): Promise<void>;
  /** Call after signing out, which restarts the backend: the next user must wait for it. */
  reset(): void;
}

/**
 * `reset` merges this into the store, so the fields without a value are listed too: if they were
 * left out, an old error would survive.
 */
const START: InstallationState = {
  state: 'idle',
  progress: 20,
  logs: [],
  error: undefined,
  backendError: undefined,
  isVisible: false,
  isBackendReady: false,
};

/** The state of the installation and the backend, kept up to date by `watchReadiness`. */
export function createInstallationStore({ desktopApi }: Host) {
  return createStore<InstallationStore>()(
    subscribeWithSelector((set, get) => ({
      ...START,

      startInstallation: () =>
        set({
          state: 'installing',
          progress: START.progress,
          logs: [],
          error: undefined,
          isBackendReady: false,
          isVisible: true,
        }),
      // Each log moves the bar by 5, but not beyond 90: from 20, the 14th log gets there. Only
      // `setSuccess` fills it.
      addLog: (log) =>
        set(({ logs, progress }) => ({
          logs: [...logs, { ...log, timestamp: Date.now() }],
          progress: Math.min(progress + 5, 90),
        })),
      setWaitingBackend: () =>
        set({ state: 'waiting-backend', progress: 80, isBackendReady: false, isVisible: true }),
      setSuccess: () =>
        set({ state: 'completed', progress: 100, isBackendReady: true, backendError: undefined }),
      setError(error) {
        const log = { type: 'stderr' as const, data: error, timestamp: Date.now() };
        set(({ logs }) => ({ state: 'error', error, logs: [...logs, log] }));
      },
      setBackendError: (backendError) =>
        set({ backendError, state: 'error', isBackendReady: false }),
      reset: () => set(START),

      async performInstallation() {
        if (!desktopApi) return;
        // Empties the logs before the host is asked, so that whatever is logged during the
        // installation stays.
        get().startInstallation();
        try {
          const result = await desktopApi.checkAndInstallDepsOnUpdate();
          if (result.success) get().setWaitingBackend();
          else get().setError(result.error || translate('layout.installation-failed'));
        } catch (error) {
          get().setError((error as Error).message || translate('layout.unknown-error'));
        }
      },
      async retryInstallation() {
        set({ ...START, isVisible: true });
        await get().performInstallation();
      },
      async retryBackend() {
        if (!desktopApi) return;
        // `setWaitingBackend` leaves an old backend error in place, so it is cleared here.
        set({ backendError: undefined });
        get().setWaitingBackend();
        try {
          const result = await desktopApi.restartBackend();
          if (!result.success)
            get().setBackendError(result.error || translate('layout.backend-restart-failed'));
        } catch (error) {
          get().setBackendError((error as Error).message || translate('layout.unknown-error'));
        }
      },
    })),
  );
}

export type InstallationStoreApi = ReturnType<typeof createInstallationStore>;

export const installationStore = createInstallationStore(getHost());

/** However long the agent backend takes to answer. */
export async function waitForBackendReadiness(): Promise<void> {
  // A subscription only reports later changes, so a backend that is ready already has to be
  // noticed first.
  if (installationStore.getState().isBackendReady) return;
  await new Promise<void>((resolve) => {
    // An error doesn't end the waiting: the promise stays pending, and a later retry that succeeds
    // still resolves it.
    const unsubscribe = installationStore.subscribe(({ isBackendReady }) => {
      if (!isBackendReady) return;
      unsubscribe();
      resolve();
    });
  });
}

export function useInstallationStore<Selected>(
  select: (state: InstallationStore) => Selected,
): Selected {
  return useStore(installationStore, select);
}
