import { dirname, join } from 'node:path';
import type { CDPSession, Target } from 'puppeteer-core';
import { type CallMessage, decode, PAGE_RECEIVER } from '#bridge/wire.ts';
import { toldOf } from '#host/texts/index.ts';
import { type LaunchOptions, launchBrowser } from './browser-process.ts';
import { askWhereToSave } from './downloads.ts';
import type {
  DrawnLayer,
  FileDialog,
  FolderDialog,
  MenuLayout,
  SaveDialog,
} from './drawn-over-page/contract.ts';
import { fileOperations, runEditCommand } from './drawn-over-page/host-side.ts';
import { answerFileInputs, interceptFileInputs } from './file-inputs.ts';
import { ignoreGone } from './ignore-gone.ts';
import { PAGE_ORIGIN } from './page-address.ts';
import { type Caller, PageFrames } from './page-frames.ts';
import { answerPage, PageNotices } from './page-messages.ts';
import { guardNavigation } from './page-navigation.ts';
import { answerRequests, type PageFile, type PageRequests } from './page-requests.ts';
import { createSendOn } from './pages-from-outside.ts';
import { createWindowSurfaces, type WindowSurfaces } from './views/window-surfaces.ts';
import { type PlaceOptions, WindowPlace } from './window-place.ts';

type PageLoss = 'crashed' | 'load-failed' | 'hung';

export interface WindowOptions extends LaunchOptions, PageRequests, PlaceOptions {
  /** Runs in the page's top frame before the page's own scripts. */
  pageScript: string;
  /** Answers a request to the page's origin. `path` includes the query. */
  readPageFile(path: string): Promise<PageFile | null>;
  /** Handles a call from the page's own top frame, which gets the result or the error's message. */
  onCall(name: string, parameters: unknown[]): Promise<unknown>;
  /** Returns the error message for calls from anywhere else. */
  refusal(name: string): string;
  onMenuItem(id: string): void;
  /** The user wants to close the window, which stays open until `close` is called. */
  onCloseRequested(): void;
  /** The page or the user asked for an address outside the application. It isn't loaded. */
  onOutsideAddress(address: string): void;
  onPageLost(reason: PageLoss): void;
}

export interface AppWindow {
  /** Resolves when the window is gone for any reason, even if that happened while it was opening. */
  closed: Promise<void>;
  /** Whether it closed because the browser itself failed. */
  hasCrashed(): boolean;
  /** Loads or reloads the page. */
  load(path?: string): Promise<void>;
  bringForward(): Promise<void>;
  notify(name: string, payload: unknown[]): void;
  /** Resolves when the page has handled every notice sent so far, or is gone. */
  pageCaughtUp(): Promise<void>;
  setMenu(layout: MenuLayout): void;
  toggleFullScreen(): Promise<void>;
  minimize(): Promise<void>;
  openDeveloperTools(): Promise<void>;
  ask: DrawnLayer['ask'];
  /** Where other browsers' pages are shown. */
  surfaces: WindowSurfaces;
  /** Resolves to absolute paths, or null when cancelled. */
  chooseFiles(dialog: FileDialog): Promise<string[] | null>;
  chooseFolder(dialog: FolderDialog): Promise<string | null>;
  chooseSavePath(dialog: SaveDialog, cancelled?: AbortSignal): Promise<string | null>;
  /** Returns the path on disk of the `File` that the page holds under this token. */
  pathOfPageFile(token: number): Promise<string>;
  /** Closes the window without asking the page. */
  close(): Promise<void>;
}

/** How often the window's place and the page are checked. */
const CHECK_MS = 1000;
/** A page may be busy for half a minute. */
const HANGING_CHECKS = 30;
const CHECKS_BEFORE_CLOSING = 5;

/** Returns null if the user has closed the window right away. */
export async function openWindow(options: WindowOptions): Promise<AppWindow | null> {
  const launched = await launchBrowser(options);
  if (!launched) return null;
  const { browser, control, windowId, session, targetId, ended, end } = launched;

  const { surfaces, onInput } = createWindowSurfaces(() => frames.layer);
  const frames = new PageFrames(session, {
    // The page's top frame has the same id as its target.
    mainFrameId: targetId,
    pageScript: options.pageScript,
    onPageCall: (text, caller) => void answerCall(text, caller),
    onForeignCall(text, caller) {
      const { id, name } = decode(text) as CallMessage;
      if (id !== undefined) answerPage(caller, { answerTo: id, error: options.refusal(name) });
    },
    layerHost: {
      ...fileOperations,
      platform: process.platform,
      chooseMenuItem: options.onMenuItem,
      runEditCommand: (command) => ignoreGone(runEditCommand(session, command)),
      openLink: options.onOutsideAddress,
      toggleMenuBar: () => frames.layer.toggleMenuBar(),
      onSurfaceInput: onInput,
    },
  });

  const notices = new PageNotices((expression) => frames.evaluate(expression));

  async function answerCall(text: string, caller: Caller): Promise<void> {
    const { id, name, parameters } = decode(text) as CallMessage;
    try {
      const value = await options.onCall(name, parameters);
      if (id !== undefined) answerPage(caller, { answerTo: id, value });
    } catch (error) {
      if (id !== undefined) answerPage(caller, { answerTo: id, error: toldOf(error) });
    }
  }

  let isClosing = false;
  guardNavigation(session, {
    mainFrameId: targetId,
    load: () => void load(),
    isClosing: () => isClosing,
    onCloseRequested: options.onCloseRequested,
    onLoadFailed: () => options.onPageLost('load-failed'),
  });
  session.on('Page.domContentEventFired', () => {
    // Chromium respects `beforeunload` only after the user has interacted with the page.
    frames.evaluate('0', { userGesture: true }).catch(() => {});
    // Going back would leave the page.
    session.send('Page.resetNavigationHistory').catch(() => {});
  });
  session.on('Inspector.targetCrashed', () => options.onPageLost('crashed'));

  // The application has only one window, so new windows open in the system's browser.
  session.on('Page.windowOpen', ({ url }) => options.onOutsideAddress(url));
  const sendOn = createSendOn(control, options);
  browser.on('targetcreated', (target) => ignoreGone(closeOther(target)));
  async function closeOther(target: Target): Promise<void> {
    const address = target.url();
    if (target.type() !== 'page' || address.startsWith('devtools:')) return;
    const other = await target.createCDPSession();
    const { targetInfo } = await other.send('Target.getTargetInfo');
    if (targetInfo.targetId !== targetId) {
      await sendOn(targetInfo.targetId, address);
      await control.send('Target.closeTarget', { targetId: targetInfo.targetId });
    }
  }

  const place = new WindowPlace(control, windowId, options);
  let unansweredChecks = 0;
  const regularCheck = setInterval(() => {
    // The window may be closing.
    place.check().catch(() => {});
    checkPage().catch(() => {});
  }, CHECK_MS);
  void ended.then(() => clearInterval(regularCheck));

  /**
   * While it is being controlled, Chromium neither closes a hanging page's window nor loads another
   * page into it, so the script is ended.
   */
  async function checkPage(): Promise<void> {
    unansweredChecks += 1;
    const isHanging = unansweredChecks >= (isClosing ? CHECKS_BEFORE_CLOSING : HANGING_CHECKS);
    if (isHanging) await session.send('Runtime.terminateExecution');
    if (unansweredChecks > 1) return;
    await session.send('Runtime.evaluate', { expression: '0' }).finally(() => {
      const hasHung = unansweredChecks >= HANGING_CHECKS;
      unansweredChecks = 0;
      // Its script ended in the middle of something, so the page can't be relied on any more.
      if (hasHung && !isClosing) options.onPageLost('hung');
    });
  }

  async function load(path = '/'): Promise<void> {
    // Fails when the page crashes or the window closes, which is reported separately.
    await session.send('Page.navigate', { url: `${PAGE_ORIGIN}${path}` }).catch(() => {});
  }

  /**
   * Chromium writes what the page has stored a little later, and doesn't wait for that when it quits. It
   * starts writing when the page is left. Clearing another origin's storage, which is empty, has its
   * turn after that, so its answer says that everything is written.
   */
  async function writeStorage(): Promise<void> {
    // Chromium may tell the page that it ends only when the next one is there, which is too late to store
    // anything. A page that has crashed can't be told.
    await frames.evaluate('dispatchEvent(new Event("pagehide"))').catch(() => {});
    const empty = `data:text/html,<title>${options.title}</title>`;
    await session.send('Page.navigate', { url: empty });
    await session.send('Storage.clearDataForOrigin', {
      origin: 'https://nothing.invalid',
      storageTypes: 'local_storage',
    });
  }

  const chooseFolder: AppWindow['chooseFolder'] = (dialog) => frames.layer.chooseFolder(dialog);
  let lastFolder: string | undefined;
  async function chooseFiles(dialog: FileDialog): Promise<string[] | null> {
    const paths = await frames.layer.chooseFiles({ startIn: lastFolder, ...dialog });
    if (paths?.[0]) lastFolder = dirname(paths[0]);
    return paths;
  }

  answerFileInputs(session, () => ({ chooseFiles, chooseFolder }));
  try {
    await Promise.all([
      frames.start(),
      answerRequests(control, {
        mainFrameId: targetId,
        // A page has the same id as its top frame.
        onOtherDocument: (frameId, address) => ignoreGone(sendOn(frameId, address)),
        ...options,
      }),
      askWhereToSave(control, {
        folder: join(options.profileFolder, 'downloads'),
        layer: () => frames.layer,
        claim: (frameId) => frames.claimQuestion(frameId),
        findLocalFile: options.findLocalFile,
      }),
      interceptFileInputs(session, true),
      allowLoopback(control),
      place.open(session),
      // Earlier versions of our services let the browser store answers with the user's keys, and
      // services elsewhere may still do so.
      session.send('Network.clearBrowserCache'),
    ]);
  } catch (error) {
    // The user may close the window at any moment.
    if (!session.detached) {
      await end();
      throw error;
    }
  }

  return {
    closed: ended,
    hasCrashed: () => !isClosing && browser.process()?.exitCode !== 0,
    load,
    async bringForward() {
      await place.restore();
      await session.send('Page.bringToFront');
    },
    notify: (notice, payload) => notices.send(notice, payload),
    async pageCaughtUp() {
      await notices.allSent();
      // Leaves the page a turn for its own work, such as drawing what it was sent.
      const turn = 'new Promise((resolve) => setTimeout(resolve))';
      await frames.evaluate(turn).catch(() => {});
    },
    setMenu: (layout) => frames.setMenu(layout),
    toggleFullScreen: () => place.toggleFullScreen(),
    minimize: () => place.minimize(),
    async openDeveloperTools() {
      await control.send('Target.openDevTools', { targetId });
    },
    ask: async (...question) => frames.layer.ask(...question),
    surfaces,
    chooseFolder,
    chooseSavePath: (...question) => frames.layer.chooseSavePath(...question),
    chooseFiles,
    pathOfPageFile: (token) =>
      frames.pathOfFile(`globalThis.${PAGE_RECEIVER}.takeFile(${token})`, 'page'),
    async close() {
      isClosing = true;
      await end(async () => {
        await place.check().catch(() => {});
        await writeStorage().catch(() => {});
        await control.send('Target.closeTarget', { targetId });
      });
    },
  };
}

/**
 * The page talks to services of this computer. The switch that turns the question off (see
 * `browserSwitches`) may vanish from newer browsers, and older ones don't know the permission.
 */
async function allowLoopback(control: CDPSession): Promise<void> {
  const permission = { permission: { name: 'loopback-network' }, setting: 'granted' } as const;
  await control
    .send('Browser.setPermission', { ...permission, origin: PAGE_ORIGIN })
    .catch(() => {});
}
