/*
 * Passes the host's update notices on to the store and starts the first download of a session. The
 * notice doesn't start it directly: a subscriber does, when the phase turns to `available`. The
 * listeners are registered before the check is requested, so that an early answer isn't missed.
 */
import type { DesktopIpc, HostNotices } from '#bridge/contract.ts';
import { isDownloaded, startUpdateDownload, updateStore } from './update-store.ts';

const AUTO_DOWNLOAD_KEY = 'quelix-update-auto-download-started';

type Listeners = { [Name in keyof HostNotices]?: (...payload: HostNotices[Name]) => void };

/** Looks for a new version, and downloads one per session by itself. Returns a function that stops it. */
export function watchUpdates(desktopIpc: DesktopIpc): () => void {
  const { getState } = updateStore;
  const stops = [
    listen(desktopIpc, 'update-available', ({ update, newVersion }) => {
      if (update) getState().setAvailable(newVersion);
      else if (!isDownloaded()) getState().setIdle();
    }),
    listen(desktopIpc, 'update-progress', ({ percent }) => getState().setProgress(percent ?? 0)),
    listen(desktopIpc, 'update-downloaded', () => getState().setDownloaded()),
    listen(desktopIpc, 'update-error', ({ message }) => getState().setError(message)),
    updateStore.subscribe(({ phase }, before) => {
      // Only the step into `available` counts, not a further change within that phase.
      if (phase !== 'available' || phase === before.phase || isAutoDownloadStarted()) return;
      // Marked before the download begins, so that one that fails isn't started again by itself in
      // this session.
      markAutoDownloadStarted();
      void startUpdateDownload(desktopIpc);
    }),
  ];

  getState().setChecking();
  const checked = () => {
    // If a notice has already moved the phase on, say to `downloading`, the end of the check must
    // leave it alone.
    if (getState().phase === 'checking') getState().setIdle();
  };
  // A failed check ends as quietly as one that succeeds.
  desktopIpc.invoke('request-update-check').then(checked, checked);
  return () => {
    for (const stop of stops) stop();
  };
}

function listen<Name extends keyof HostNotices>(
  desktopIpc: DesktopIpc,
  name: Name,
  listener: NonNullable<Listeners[Name]>,
): () => void {
  // Drops the event, which the listeners don't need. The same function goes to `on` and `off`, so
  // that the host can find it again.
  const handler = (_event: object, ...payload: HostNotices[Name]) => listener(...payload);
  desktopIpc.on(name, handler);
  return () => desktopIpc.off(name, handler);
}

/** Without session storage the user starts each download. */
function isAutoDownloadStarted(): boolean {
  try {
    return sessionStorage.getItem(AUTO_DOWNLOAD_KEY) === '1';
  } catch {
    return true;
  }
}

function markAutoDownloadStarted(): void {
  try {
    sessionStorage.setItem(AUTO_DOWNLOAD_KEY, '1');
  } catch {
    // Only the next reload of the page would start it again.
  }
}
