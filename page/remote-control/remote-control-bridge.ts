/*
 * Runs the remote-control bridge as a component without output: it loads the desktop code on
 * demand, and starts or stops it as the token and the backend's readiness change.
 */
import { useEffect } from 'react';
import { useAuthStore } from '#page/foundation/account/auth-store.ts';
import { buildSettings } from '#page/foundation/build-settings.ts';
import { useInstallationStore } from '#page/foundation/installation/installation-store.ts';

/** Lets other devices steer this desktop while a user is signed in and the backend is ready. */
export function RemoteControlBridge() {
  const token = useAuthStore((session) => session.token);
  const isBackendReady = useInstallationStore((installation) => installation.isBackendReady);
  useEffect(() => {
    if (!token || !isBackendReady || !buildSettings.isRemoteControlAndPluginImportEnabled) return;
    let isOver = false;
    // Cleanup may run while the import is pending. The flag then keeps the bridge from starting;
    // if it has started, cleanup calls its stop function.
    const start = import('./desktop/start-bridge.ts').then(({ startRemoteControl }) =>
      isOver ? undefined : startRemoteControl(token),
    );
    start.catch(console.error);
    return () => {
      isOver = true;
      start.then((stop) => stop?.()).catch(() => {});
    };
  }, [token, isBackendReady]);
  return null;
}
