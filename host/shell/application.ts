import { mkdir, readFile } from 'node:fs/promises';
import type { Notify } from '#bridge/contract.ts';
import { parseFirstPaint } from '#bridge/first-paint.ts';
import { isNativeMenuLocale, type LocaleCode } from '#bridge/menu-texts/index.ts';
import type { DesktopPlatform } from '#bridge/records.ts';
import type { PageStart } from '#bridge/shell-protocol.ts';
import { checkWritable, writeWholeFile } from '#disk/whole-file.ts';
import { endInOrder } from '#host/end-in-order.ts';
import type { Folders } from '#host/folders.ts';
import type { Log } from '#host/log.ts';
import {
  type AppWindow,
  openAddress,
  opensOutside,
  openWindow,
  type WindowOptions,
} from '#host/platform/index.ts';
import {
  type DesktopServices,
  type InstalledVersion,
  isFormerVersionWaiting,
  openServices,
  reportToFormerVersion,
} from '#host/services/index.ts';
import type { FailedUpdate, Settings } from '#host/settings.ts';
import { fill, texts } from '#host/texts/index.ts';
import { speak } from '#host/texts/languages.ts';
import { createAppCommands } from './app-commands.ts';
import { runInBackground } from './background-life.ts';
import { createCloseGuard } from './close-guard.ts';
import { createCrashReload } from './crash-reload.ts';
import { createDeepLinks } from './deep-links.ts';
import { createNativeMenu } from './menu.ts';
import { createRegistry, refusal, shellOperations } from './operations.ts';
import { EMPTY_PAGE, readPageFile } from './page-files.ts';
import { createProblems } from './problems.ts';
import { waitForRoom } from './room-on-disk.ts';
import { createWindowState, MINIMUM_SIZE, placeOnDisplay } from './window-state.ts';

const NAME = 'Quelix';
/** Leaves time to answer the page's request. */
const RESTART_DELAY_MS = 100;

/** What starts when the application has ended: nothing, the same version, or a new one. */
type NextStart = 'nothing' | 'same-version' | InstalledVersion;

/**
 * - `starting`: opening the first window. If that fails, so does the start.
 * - `open`: with a window, or opening one again.
 * - `closing`: the user closes the window.
 * - `background`: without a window, as long as agents work.
 * - `ending`: everything stops. Nothing follows.
 */
type Phase = 'starting' | 'open' | 'closing' | 'background' | 'ending';

interface ApplicationOptions {
  version: string;
  /** The full path of the browser that shows the window. */
  browser: string;
  pageFolder: string;
  pageScript: string;
  /** The folder with the host's own bundles. */
  programs: URL;
  resources: URL;
  /** The language of the menu until the page tells the user's. */
  language: LocaleCode;
  /** Shows the developer menu items. */
  developer: boolean;
  settings: Settings;
  folders: Folders;
  log: Log;
  /** The update after which this version had to open again. */
  failedUpdate: FailedUpdate | null;
  /** The last step of shutting down. */
  leave(next: NextStart): Promise<void>;
}

/**
 * The application as the user knows it: one window with its menu, deep links, and how everything
 * ends.
 */
export function createApplication(options: ApplicationOptions) {
  const { version, developer, settings, folders, log } = options;
  const windowState = createWindowState(folders.windowState, log.warn);
  let phase: Phase = 'starting';
  let stopRunningInBackground = () => {};
  let opening: Promise<void> | null = null;
  let window: AppWindow | null = null;
  let haveServicesStarted = false;
  let pageStopped = false;
  /** The user hasn't been told yet why the page was loaded again. */
  let hasPageHung = false;

  const problems = createProblems(async (...question) => {
    if (!window) throw new Error('No window is open');
    await window.ask(...question);
  });
  const notify: Notify = (name, ...payload) => window?.notify(name, payload);
  /** Null until they are open. Every window waits for them. */
  let services: DesktopServices | null = null;
  const openingServices = openServices(
    { folders, log, notify },
    {
      version,
      browser: options.browser,
      pageFolder: options.pageFolder,
      settings,
      programs: options.programs,
      resources: options.resources,
      window: () => window,
      explain: problems.explain,
      restartInto: (update) => void shutDown(update),
    },
  ).then((opened) => {
    services = opened;
    return opened;
  });

  const appCommands = createAppCommands({
    deliver: (appCommand) => window?.notify('app-command', [appCommand]),
    onNewPage() {
      closeGuard.pageReloaded();
      services?.pageLoaded();
    },
    onPageReady() {
      deepLinks.pageReady();
      if (hasPageHung) notify('page-reloaded');
      hasPageHung = false;
    },
  });

  const closeGuard = createCloseGuard({
    isPageReady: appCommands.isPageReady,
    ask: (request) => notify('close-request', request),
    proceed(intent) {
      log.info(`[WINDOW CLOSE] Proceeding with "${intent}"`);
      if (intent !== 'close-window') {
        return void shutDown(intent === 'restart-app' ? 'same-version' : 'nothing');
      }
      // It may have crashed since the user wanted to close it.
      if (!window) return;
      enter('closing');
      void window.close();
    },
  });

  const deepLinks = createDeepLinks({
    notify,
    isPageReady: appCommands.isPageReady,
    bringForward: () => void showWindow(),
    log: log.info,
    takeSubscriptionCallback: (parameters) =>
      services?.takeSubscriptionCallback(parameters) ?? false,
  });

  const menu = createNativeMenu({
    platform: process.platform as DesktopPlatform,
    appName: NAME,
    developer,
    locale: options.language,
    setMenu: (layout) => window?.setMenu(layout),
    sendAppCommand: appCommands.send,
    actions: {
      about: () => void window?.ask({ title: NAME, message: version, buttons: [texts.ok] }),
      'close-window': () => closeGuard.requestClose('close-window'),
      quit: () => closeGuard.requestClose('quit-app'),
      'full-screen': () => void window?.toggleFullScreen(),
      minimize: () => void window?.minimize(),
      reload: () => void window?.load(),
      'toggle-developer-tools': () => void window?.openDeveloperTools(),
      'inspect-element': () => void window?.openDeveloperTools(),
      ...(settings.repositoryPage && {
        'repository-page': () => openOutside(settings.repositoryPage ?? ''),
      }),
    },
  });

  const ownOperations = [
    shellOperations({
      version,
      setMenuLocale(locale) {
        if (isNativeMenuLocale(locale)) speak(locale);
        menu.setLocale(locale);
      },
      answerCloseRequest: closeGuard.respond,
      requestClose: () => closeGuard.requestClose('close-window'),
      restart() {
        log.info('[RESTART] Restarting app to apply user profile changes');
        setTimeout(closeGuard.requestClose, RESTART_DELAY_MS, 'restart-app');
      },
      outsideAddressOpened: deepLinks.outsideAddressOpened,
      async pathOfPageFile(token) {
        if (!window) throw new Error('The window was closed');
        const path = await window.pathOfPageFile(token);
        services?.fileDropped(path);
        return path;
      },
    }),
    appCommands.operations,
    {
      'page-painted'() {
        log.info('[WINDOW] Page painted');
        if (pageStopped) return void offerReload();
        void pageOpened();
      },
      'first-paint-changed'(firstPaint: string) {
        writeWholeFile(folders.firstPaint, firstPaint).catch((error: Error) =>
          log.warn(`[WINDOW] Could not save the page's background: ${error.message}`),
        );
      },
      'window-requested': openOutside,
    },
  ];

  const pageLost = createCrashReload({
    reload: () => void (window ? window.load() : reopenWindow()),
    askUser() {
      if (!window) return enter('background');
      pageStopped = true;
      void window.load(EMPTY_PAGE);
    },
  });

  function enter(next: Phase): void {
    if (phase === 'ending') return;
    phase = next;
    stopRunningInBackground();
    if (next !== 'background') return;
    stopRunningInBackground = runInBackground({
      hasUnfinishedRuns: services?.hasUnfinishedRuns,
      shutDown: () => void shutDown(),
    });
  }

  async function createWindow(): Promise<void> {
    if (phase !== 'starting') enter('open');
    const { operations, needsInstallation, pageSettings, proxy, detours, findLocalFile } =
      await openingServices;
    const start: PageStart = { needsInstallation: await needsInstallation() };
    const beginning = `globalThis.quelixStart = ${JSON.stringify(start)};
      globalThis.quelixSettings = ${JSON.stringify(pageSettings)};`;
    const windowOptions: WindowOptions = {
      title: NAME,
      browser: options.browser,
      profileFolder: folders.windowProfile,
      proxy,
      detours,
      debuggable: settings.debuggable !== null,
      headless: settings.headless !== null,
      firstPaint: parseFirstPaint(await readFile(folders.firstPaint, 'utf8').catch(() => null)),
      bounds: await windowState.restore(),
      minimumSize: MINIMUM_SIZE,
      placeOnDisplay,
      pageScript: `${beginning}\n${options.pageScript}`,
      readPageFile: (path) =>
        readPageFile({ folder: options.pageFolder, server: settings.pageUrl }, path),
      findLocalFile,
      onCall: createRegistry(...operations, ...ownOperations),
      refusal,
      onMenuItem: menu.choose,
      onCloseRequested: () => closeGuard.requestClose('close-window'),
      onBoundsChanged: windowState.boundsChanged,
      onOutsideAddress: openOutside,
      onPageLost(reason) {
        log.error(`[WINDOW] The page was lost: ${reason}`);
        appCommands.pageLost();
        closeGuard.pageCrashed();
        hasPageHung = reason === 'hung';
        if (!isLeaving()) pageLost();
      },
    };
    const hasRoom = await waitForRoom({
      folder: folders.userData,
      log,
      async openWindow(apart) {
        window = await openWindow({ ...windowOptions, ...apart });
        return window;
      },
    });
    window = null;
    if (!hasRoom) return void shutDown();
    const created = await openWindow(windowOptions);
    if (!created) return windowClosed();
    window = created;
    void created.closed.then(windowClosed);
    menu.show();
    await created.load();
  }

  /** Brings the window forward, or opens one. */
  async function showWindow(): Promise<void> {
    if (phase === 'ending') return;
    if (window) return window.bringForward();
    opening ??= createWindow()
      .catch((error) => {
        // Without a window, the user couldn't quit the application. A failed start is left to the
        // caller, who explains it first.
        if (phase === 'open' && !window) enter('background');
        throw error;
      })
      .finally(() => {
        opening = null;
      });
    return opening;
  }

  async function reopenWindow(): Promise<void> {
    // It may have crashed while it was opening.
    await opening?.catch(() => {});
    await showWindow();
  }

  /** True once the application is closing and can no longer take requests. */
  function isLeaving(): boolean {
    return phase === 'closing' || phase === 'ending';
  }

  async function pageOpened(): Promise<void> {
    problems.pagePainted();
    await services?.pageOpened();
    await reportToFormerVersion(null);
    startServices();
  }

  function startServices(): void {
    // If the user has already quit, services started now would be left running.
    if (haveServicesStarted || phase === 'ending') return;
    haveServicesStarted = true;
    services?.start();
  }

  function windowClosed(): void {
    const hasCrashed = window?.hasCrashed();
    window = null;
    appCommands.pageLost();
    void windowState.save();
    if (phase === 'ending') return;
    services?.windowClosed();
    if (hasCrashed) {
      log.error('[WINDOW] The browser crashed');
      if (phase === 'closing') enter('open');
      pageLost();
    } else enter('background');
  }

  function openOutside(address: string): void {
    if (!opensOutside(address)) {
      log.warn("[WINDOW] Refused to open an address that isn't on the web");
      return;
    }
    deepLinks.outsideAddressOpened(address);
    openAddress(address).catch((error: Error) => log.error(`[WINDOW] ${error.message}`));
  }

  async function offerReload(): Promise<void> {
    pageStopped = false;
    // After a crash, the window doesn't have the keyboard focus.
    await window?.bringForward();
    const answer = await window?.ask({
      title: texts.stoppedTitle,
      message: texts.stoppedMessage,
      buttons: [texts.reload, texts.quit],
    });
    if (answer === 0) await window?.load();
    else await shutDown();
  }

  /** Without a place to save anything, all else fails in less obvious ways. */
  async function checkFolder(): Promise<void> {
    try {
      await checkWritable(folders.settings);
    } catch (error) {
      log.error(`[WINDOW] ${(error as Error).message}`);
      await problems.explain(() => ({
        title: texts.cannotSaveTitle,
        message: fill(texts.cannotSaveMessage, folders.settings),
        detail: texts.cannotSaveDetail,
      }));
    }
  }

  function explainFailedUpdate({ version, reason }: FailedUpdate): Promise<void> {
    return problems.explain(() => ({
      title: texts.updateFailedTitle,
      message: fill(texts.updateFailedMessage, version),
      detail: reason,
    }));
  }

  async function endEverything(): Promise<void> {
    const steps = { 'the window': () => window?.close(), "the window's state": windowState.save };
    await endInOrder(steps, log);
    // Until they are open, they have started nothing outside this process.
    await services?.stop();
  }

  async function shutDown(next: NextStart = 'nothing'): Promise<void> {
    if (phase === 'ending') return;
    enter('ending');
    try {
      await endEverything();
      await options.leave(next);
    } catch (error) {
      log.error(`[WINDOW CLOSE] ${error}`);
      await options.leave('nothing');
    }
  }

  return {
    async start(): Promise<void> {
      await mkdir(folders.settings, { recursive: true, mode: 0o700 }).catch((error: Error) =>
        log.error(`[WINDOW] Could not create ${folders.settings}: ${error.message}`),
      );
      await showWindow();
      if (phase === 'starting') enter('open');
      void checkFolder();
      if (options.failedUpdate) void explainFailedUpdate(options.failedUpdate);
      // They report to the page, so the page has to exist first.
      await openingServices;
      // They may store data that a former version can't read, should it have to open again.
      if (!isFormerVersionWaiting()) startServices();
    },
    showWindow,
    openLink: deepLinks.open,
    isLeaving,
    shutDown,
  };
}
