import type { BackendStartResult } from '#bridge/records.ts';
import { getAuthStore } from '#page/foundation/account/auth-store.ts';
import type { Host } from '#page/foundation/host.tsx';
import type { InstallationStoreApi } from '#page/foundation/installation/installation-store.ts';
import { probeLocalHealth } from '#page/foundation/requests/backend-health.ts';
import {
  endpointOfPort,
  resolveLocalBaseUrl,
  setConnectionConfig,
} from '#page/foundation/requests/connection.ts';
import { translate } from '#page/foundation/texts/translation.ts';
import {
  trackAppLaunchFailed,
  trackOnboardingStepCompleted,
} from '#page/foundation/usage-events.ts';

const POLL_MS = 2000;
/** The host reports when the backend is ready. After this time without a report, the page asks. */
const NOTICE_LIMIT_MS = 30_000;

interface ReadinessOptions {
  host: Host;
  installation: InstallationStoreApi;
  /** Called when the backend answers, also after each restart. */
  onReady(): void;
}

/**
 * Lets the user in once everything is installed and the backend answers. Returns a function that stops
 * it.
 */
export function watchReadiness({ host, installation, onReady }: ReadinessOptions): () => void {
  const { desktopApi, desktopIpc } = host;
  let isStopped = false;
  let endWait = () => {};

  function letIn(): void {
    installation.getState().setSuccess();
    getAuthStore().setInitState('done');
    onReady();
  }

  async function isBackendHealthy(): Promise<boolean> {
    if (desktopApi) {
      const port = await desktopApi.getBackendPort().catch(() => 0);
      if (!port) return false;
      setConnectionConfig({ backendEndpoint: endpointOfPort(port) });
    } else if (!(await resolveLocalBaseUrl())) {
      // The request would go to the page's own server, which may answer anything with the page.
      return false;
    }
    return probeLocalHealth();
  }

  /** Polls until the backend answers. */
  function waitForBackend(): () => void {
    let isOver = false;
    let timer: ReturnType<typeof setTimeout>;
    async function look(): Promise<void> {
      const isHealthy = await isBackendHealthy();
      if (isOver) return;
      if (isHealthy) {
        letIn();
        return;
      }
      const failure = await desktopIpc?.invoke('get-backend-failure').catch(() => null);
      if (isOver) return;
      if (failure) backendStarted({ success: false, error: failure });
      else timer = setTimeout(look, POLL_MS);
    }
    void look();
    // The host's report may have come before this listened, and may have been a failure. A restart
    // always leads to a new report, so that the user doesn't wait forever.
    const reportTimer =
      desktopApi && setTimeout(() => void installation.getState().retryBackend(), NOTICE_LIMIT_MS);
    return () => {
      isOver = true;
      clearTimeout(timer);
      clearTimeout(reportTimer);
    };
  }

  async function begin(): Promise<void> {
    const { state } = installation.getState();
    // A notice has settled it in the meantime.
    const isDecided = () => isStopped || installation.getState().state !== state;
    const isReady = await isBackendHealthy();
    if (isDecided()) return;
    if (isReady) {
      letIn();
      return;
    }
    const isInstalled = !desktopIpc || (await areRuntimesInstalled());
    if (isDecided()) return;
    if (isInstalled) {
      installation.getState().setWaitingBackend();
      return;
    }
    getAuthStore().setInitState('carousel');
    // Joins an installation that is already running.
    await installation.getState().performInstallation();
  }

  async function areRuntimesInstalled(): Promise<boolean> {
    try {
      const answer = await desktopIpc?.invoke('query-runtime-installed');
      return answer?.success === true && answer.isInstalled;
    } catch (error) {
      console.error('[useInstallationSetup] Tool installation check failed:', error);
      return false;
    }
  }

  function backendStarted(result: BackendStartResult): void {
    if (!result.success) {
      console.error('[useInstallationSetup] Backend failed to start:', result.error);
      const error = result.error || translate('layout.backend-startup-failed');
      installation.getState().setBackendError(error);
      return;
    }
    setConnectionConfig({ backendEndpoint: endpointOfPort(result.port) });
    letIn();
  }

  const subscriptions = [
    installation.subscribe(
      ({ state }) => state,
      (state, previous) => {
        endWait();
        endWait = state === 'waiting-backend' ? waitForBackend() : () => {};
        if (state !== previous) reportStep(state);
      },
      { fireImmediately: true },
    ),
    desktopApi?.onInstallDependenciesStart(() => installation.getState().startInstallation()),
    desktopApi?.onInstallDependenciesLog((log) => installation.getState().addLog(log)),
    desktopApi?.onInstallDependenciesComplete(({ success, error }) => {
      if (success) installation.getState().setWaitingBackend();
      else installation.getState().setError(error || translate('layout.installation-failed'));
    }),
    desktopApi?.onBackendReady(backendStarted),
  ];
  void begin();

  return () => {
    isStopped = true;
    endWait();
    for (const unsubscribe of subscriptions) unsubscribe?.();
  };
}

function reportStep(state: ReturnType<InstallationStoreApi['getState']>['state']): void {
  if (state === 'idle') return;
  if (state === 'error') trackAppLaunchFailed('install_error');
  else trackOnboardingStepCompleted({ step_id: `install:${state}`, phase: 'installation' });
}
