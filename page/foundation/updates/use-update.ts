import { useHost } from '../host.tsx';
import { installUpdateAndRestart, startUpdateDownload, useUpdateStore } from './update-store.ts';

/** How far a new version of the application has come, and what the user can do about it. */
export function useUpdate() {
  const { desktopIpc } = useHost();
  const percent = useUpdateStore((update) => Math.round(update.progress));
  return {
    phase: useUpdateStore((update) => update.phase),
    percent,
    newVersion: useUpdateStore((update) => update.newVersion),
    errorMessage: useUpdateStore((update) => update.errorMessage),
    download: () => void startUpdateDownload(desktopIpc),
    install: () => void installUpdateAndRestart(desktopIpc),
  };
}
