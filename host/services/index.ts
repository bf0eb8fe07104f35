import { fileURLToPath } from 'node:url';
import { BACKEND_ENVIRONMENT } from '#api/backend-environment.ts';
import type { HostOperations } from '#bridge/contract.ts';
import { endInOrder } from '#host/end-in-order.ts';
import {
  type AppWindow,
  createAutomationBrowser,
  openAddress,
  openSecretCipher,
  PAGE_ORIGIN,
} from '#host/platform/index.ts';
import type { Settings } from '#host/settings.ts';
import { fill, texts } from '#host/texts/index.ts';
import { createAutomationViews, readSavedCookies } from './automation-views/index.ts';
import { createBackend } from './backend/index.ts';
import { createBrowserPool } from './browser-pool.ts';
import { createCloud } from './cloud.ts';
import { createEnvironment, readEnvValue } from './environment/index.ts';
import { seedExampleSkills } from './example-skills.ts';
import { createFiles } from './files/index.ts';
import { createIdentity } from './identity.ts';
import { createLogs } from './logs/index.ts';
import { createPreviewViews } from './preview-views.ts';
import { openProxy } from './proxy.ts';
import { createRuntimes, outsideBackendProgram } from './runtimes/index.ts';
import { openBroker } from './secret-broker.ts';
import { createSecretVault, shareCipher } from './secrets/index.ts';
import type { ServiceContext } from './service.ts';
import { createSignedInAccount } from './signed-in-account.ts';
import { createSubscription } from './subscription/index.ts';
import { createTerminals } from './terminals/index.ts';
import { createUpdates, type InstalledVersion } from './updates/index.ts';

const FIRST_BROWSER_PORT = 9222;

interface ServicesOptions {
  version: string;
  browser: string;
  pageFolder: string;
  settings: Settings;
  /** The folder with the host's own bundles. */
  programs: URL;
  /** The folder with the files that ship with the application: skills, templates, install scripts. */
  resources: URL;
  /** The one that is open at the moment. */
  window(): AppWindow | null;
  /** Shows the user a problem that the page can't know about, until it has settled. */
  explain(
    problem: () => { title: string; message: string; detail: string },
    settled: AbortSignal,
  ): void;
  /** Ends the application and starts the new version. */
  restartInto(update: InstalledVersion): void;
}

export {
  handOver,
  type InstalledVersion,
  isFormerVersionWaiting,
  reportToFormerVersion,
} from './updates/index.ts';
export type DesktopServices = Awaited<ReturnType<typeof openServices>>;

/** Opens all services that the page can use on this computer. */
export async function openServices(context: ServiceContext, options: ServicesOptions) {
  const { folders, log } = context;
  const { version, browser, settings, programs, resources, window } = options;
  const program = (name: string) => ({
    command: process.execPath,
    // With this id, our services notice when the host is gone.
    parameters: [fileURLToPath(new URL(name, programs)), String(process.pid)],
  });
  const resource = (name: string) => fileURLToPath(new URL(name, resources));

  // The services below may need the proxy.
  const proxy = await openProxy(context);
  const account = createSignedInAccount(context, (former) => {
    // One account has replaced another without a log-out, which would have stopped its agents.
    if (former !== null && account.id() !== null) void backend.restart();
    void automationViews.endAll();
    void previewViews.end();
    void browserPool.start();
  });
  const automationBrowser = await createAutomationBrowser({
    browser,
    async openProfile() {
      const { folder, savedCookies } = await account.openProfile('automation');
      return { folder, savedCookies, readCookies: () => readSavedCookies(savedCookies, log) };
    },
    firstPort: FIRST_BROWSER_PORT,
    proxy,
    window,
    async openViews() {
      // Until the backend has restarted, its agents may still work for the last account.
      await backend.settled();
      await automationViews.openAll();
    },
    giveView: (kept) => automationViews.give(kept),
  });
  const automationViews = createAutomationViews(context, automationBrowser);

  const getCipher = shareCipher(openSecretCipher);
  const vault = createSecretVault(context, getCipher);
  // Don't offer a sign-in that the agents couldn't use.
  const canUseSubscription = settings.agentBackend ?? settings.subscriptionApiUrl;
  const subscription = createSubscription(context, {
    provider: {
      authorizeUrl: canUseSubscription && settings.subscriptionAuthorizeUrl,
      tokenUrl: settings.subscriptionTokenUrl,
      clientId: settings.subscriptionClientId,
      scope: settings.subscriptionScope,
      redirectUrl: settings.subscriptionRedirectUrl,
    },
    getCipher,
    openAddress,
  });
  const broker = await openBroker(vault, subscription);

  const cloud = settings.cloudUrl
    ? null
    : await createCloud(context, {
        program: program('cloud.js'),
        port: Number(settings.cloudPort) || null,
        pageOrigin: PAGE_ORIGIN,
        proxy,
        onFailure: (reason, recovered) =>
          options.explain(
            () => ({
              title: texts.noAccountTitle,
              message: texts.noAccountMessage,
              detail: reason,
            }),
            recovered,
          ),
      });
  const cloudUrl = cloud?.address ?? settings.cloudUrl ?? '';
  const backend = createBackend(context, {
    program: settings.agentBackend
      ? outsideBackendProgram(folders, settings.agentBackend)
      : { ...program('agent-backend.js'), isOwn: true },
    surroundings: async () => ({
      pageOrigin: PAGE_ORIGIN,
      serverUrl:
        (await readEnvValue(folders.globalEnv, BACKEND_ENVIRONMENT.serverUrl)) ||
        cloud?.actualAddress ||
        settings.cloudUrl,
      browserPort: automationBrowser.port,
      browserCookies: folders.browserCookies,
      browser,
      broker,
      subscriptionApiUrl: settings.subscriptionApiUrl,
      proxy,
    }),
  });
  const runtimes = createRuntimes(context, {
    version,
    outsideBackend: settings.agentBackend,
    scripts: resource('scripts'),
    proxy,
    onInstalled: () => void backend.start(),
  });

  const files = createFiles(context, {
    appFolder: options.pageFolder,
    pageOrigin: PAGE_ORIGIN,
    documentScript: new URL('document-worker.js', programs),
    account: account.id,
    window,
  });
  const terminals = createTerminals(context, {
    pageCaughtUp: async () => window()?.pageCaughtUp(),
  });
  const previewViews = createPreviewViews(context, {
    browser,
    openProfile: async () => (await account.openProfile('preview')).folder,
    proxy,
    window,
  });
  const launcher = fileURLToPath(new URL('launched-browser.js', programs));
  const browserPool = createBrowserPool(context, {
    ownPort: () => automationBrowser.port,
    account: account.id,
    programs: {
      browser,
      launcher,
      proxy,
      cookies: folders.browserCookies,
      explain: (failure, port) => fill(texts[failure], String(port)),
    },
  });
  const updates = createUpdates(context, {
    running: { version, folder: fileURLToPath(new URL('../..', programs)) },
    // In development, a restart always leads back to the sources.
    feed: settings.pageUrl ? null : settings.releaseFeed,
    restartInto: options.restartInto,
  });

  /** In the order of shutdown: first what the user sees, last what the others depend on. */
  const ending = {
    'the terminals': terminals.stop,
    'the automation views': automationViews.stop,
    'the preview views': previewViews.end,
    'the browser pool': browserPool.stop,
    'the installation': runtimes.stop,
    'the download of an update': updates.stop,
    'the agent backend': backend.stop,
    'the cloud service': () => cloud?.stop(),
    'the broker': broker.stop,
    'the subscription sign-in': subscription.stop,
    'the file server': files.stop,
  };

  return {
    operations: [
      account,
      files,
      terminals,
      automationViews,
      previewViews,
      browserPool,
      createEnvironment(context, { template: resource('backend.env') }),
      vault,
      subscription,
      createIdentity(context),
      backend,
      runtimes,
      updates,
      createLogs(context, { version, account: account.id, window, detours: cloud?.detours }),
    ].map((service): HostOperations => service.operations),
    /** For the window's browser. */
    proxy,
    /** The addresses that the page needs. */
    pageSettings: {
      cloudBaseUrl: cloudUrl,
      websiteBaseUrl: settings.websiteUrl ?? '',
      issueReportPage: settings.issuePage ?? '',
      sourceRepositoryPage: settings.repositoryPage ?? '',
    },
    /** Whether a new window's page starts with its installation screen. */
    needsInstallation: runtimes.needsInstallation,
    findLocalFile: files.findLocalFile,
    fileDropped: files.fileDropped,
    /** Where the page's browser finds those of its hosts that are elsewhere. */
    detours: cloud?.detours ?? {},
    hasUnfinishedRuns: backend.hasUnfinishedRuns,
    takeSubscriptionCallback: subscription.takeCallback,
    pageOpened: updates.pageOpened,

    pageLoaded(): void {
      files.pageLoaded();
      previewViews.pageReloaded();
      void automationViews.hideAll();
    },
    /** The host may keep running, because agents work without a window. */
    windowClosed(): void {
      void terminals.stop();
      previewViews.pageReloaded();
      void automationViews.hideAll();
    },
    /** Doesn't delay the window. */
    start(): void {
      cloud?.start();
      void runtimes.provide();
      void seedExampleSkills(context, resource('example-skills'));
      void browserPool.start();
      void updates.removeOld();
    },
    stop: () => endInOrder(ending, log),
  };
}
