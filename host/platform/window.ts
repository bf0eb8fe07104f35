import { dirname, join } from 'node:path';
import type { Protocol } from 'puppeteer-core';
import type { Rectangle } from '#bridge/records.ts';
import { type CallMessage, decode, encode, type HostMessage, PAGE_RECEIVER } from '#bridge/wire.ts';
import { toldOf } from '#host/texts/index.ts';
import { type LaunchOptions, launchBrowser } from './browser-process.ts';
import { askWhereToSave } from './downloads.ts';
import type {
  FileDialog,
  FolderDialog,
  MenuLayout,
  Question,
  SaveDialog,
} from './drawn/contract.ts';
import type { EditCommand } from './drawn/editing.ts';
import { fileOperations } from './drawn/host-side.ts';
import { answerFileInputs } from './file-inputs.ts';
import { ignoreGone } from './ignore-gone.ts';
import { isPageAddress, PAGE_ORIGIN } from './page-address.ts';
import { type Caller, PageFrames } from './page-frames.ts';
import { answerRequests, type PageFile, type PageRequests } from './page-requests.ts';
import { createWindowSurfaces, type WindowSurfaces } from './views/window-surfaces.ts';

export interface WindowBounds {
  x?: number;
  y?: number;
  width: number;
  height: number;
  maximized: boolean;
}

export interface WindowOptions extends LaunchOptions, PageRequests {
  bounds: WindowBounds;
  minimumSize: { width: number; height: number };
  /** Decides where the window opens, given the nearest display. */
  placeOnDisplay(display: Rectangle, bounds: WindowBounds): WindowBounds;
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
  onBoundsChanged(bounds: WindowBounds): void;
  /** The page or the user asked for an address outside the application. It isn't loaded. */
  onOutsideAddress(address: string): void;
  onPageLost(reason: 'crashed' | 'load-failed'): void;
}

export interface AppWindow {
  /** Resolves when the window is gone for any reason, even if that happened while it was opening. */
  closed: Promise<void>;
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
  ask(question: Question): Promise<number>;
  /** Where other browsers' pages are shown. */
  surfaces: WindowSurfaces;
  /** Resolves to absolute paths, or null when cancelled. */
  chooseFiles(dialog: FileDialog): Promise<string[] | null>;
  chooseFolder(dialog: FolderDialog): Promise<string | null>;
  chooseSavePath(dialog: SaveDialog): Promise<string | null>;
  /** Returns the path on disk of the `File` that the page holds under this token. */
  pathOfPageFile(token: number): Promise<string>;
  /** Closes the window without asking the page. */
  close(): Promise<void>;
}

/** Chromium doesn't report that a window was moved or that a page hangs. */
const CHECK_MS = 1000;
const HANGING_CHECKS = 10;
/** The browser quits when it receives more than 100 MB at once. */
const MESSAGE_PART_LENGTH = 10_000_000;

export async function openWindow(options: WindowOptions): Promise<AppWindow> {
  const { browser, control, windowId, session, targetId, ended, end } =
    await launchBrowser(options);

  const { surfaces, onInput } = createWindowSurfaces(() => frames.layer);
  const frames = new PageFrames(session, {
    // The page's top frame has the same id as its target.
    mainFrameId: targetId,
    pageScript: options.pageScript,
    onPageCall: (text, caller) => void answerCall(text, caller),
    onForeignCall(text, caller) {
      const { id, name } = decode(text) as CallMessage;
      if (id !== undefined) send(caller, { answerTo: id, error: options.refusal(name) });
    },
    layerHost: {
      ...fileOperations,
      platform: process.platform,
      chooseMenuItem: options.onMenuItem,
      runEditCommand: (command) => ignoreGone(runEditCommand(command)),
      openLink: options.onOutsideAddress,
      toggleMenuBar: () => frames.layer.toggleMenuBar(),
      onSurfaceInput: onInput,
    },
  });

  const evaluateInPage: Caller = (expression) => {
    // The page may be loading or gone, and then nothing is listening.
    frames.evaluate(expression).catch(() => {});
  };

  /** Sends a message to the page script. */
  function send(caller: Caller, message: HostMessage): void {
    const text = encode(message);
    for (let start = 0; start < text.length; start += MESSAGE_PART_LENGTH) {
      const end = start + MESSAGE_PART_LENGTH;
      const part = JSON.stringify(text.slice(start, end));
      caller(`globalThis.${PAGE_RECEIVER}?.(${part}, ${end < text.length})`);
    }
  }

  async function answerCall(text: string, caller: Caller): Promise<void> {
    const { id, name, parameters } = decode(text) as CallMessage;
    try {
      const value = await options.onCall(name, parameters);
      if (id !== undefined) send(caller, { answerTo: id, value });
    } catch (error) {
      if (id !== undefined) send(caller, { answerTo: id, error: toldOf(error) });
    }
  }

  async function runEditCommand(command: EditCommand): Promise<void> {
    await session.send('Input.dispatchKeyEvent', {
      type: 'rawKeyDown',
      key: 'Unidentified',
      commands: [command],
    });
    await session.send('Input.dispatchKeyEvent', { type: 'keyUp', key: 'Unidentified' });
  }

  // The page's `beforeunload` handler objects both when the window closes and when another document
  // loads. The latter is announced first: by `frameRequestedNavigation` when the page started it
  // (`frameStartedNavigating` then follows the objection), by `frameStartedNavigating` alone when a
  // frame, a key or the host did.
  let navigation: 'by-page' | 'allowed' | 'by-others' | null = null;
  let isClosing = false;
  session.on('Page.frameRequestedNavigation', ({ frameId, disposition }) => {
    // Downloads and new windows leave the page as it is.
    if (frameId === targetId && disposition === 'currentTab') navigation = 'by-page';
  });
  session.on('Page.frameStartedNavigating', ({ frameId, navigationType }) => {
    if (frameId !== targetId || /sameDocument$/i.test(navigationType)) return;
    navigation = navigation === 'by-page' || navigation === 'allowed' ? null : 'by-others';
  });
  session.on('Page.frameNavigated', ({ frame }) => {
    if (frame.parentId) return;
    navigation = null;
    if (frame.unreachableUrl) options.onPageLost('load-failed');
    // However another document got here, the window belongs to the page.
    else if (!isPageAddress(frame.url) && !frame.url.startsWith('data:')) void load();
  });
  session.on('Page.javascriptDialogOpening', ({ type }) => {
    if (type !== 'beforeunload') return;
    const accept = isClosing || navigation === 'by-page' || navigation === 'by-others';
    navigation = navigation === 'by-page' ? 'allowed' : null;
    session.send('Page.handleJavaScriptDialog', { accept }).catch(() => {});
    if (!accept) options.onCloseRequested();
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
  browser.on('targetcreated', async (target) => {
    if (target.type() !== 'page' || target.url().startsWith('devtools:')) return;
    const other = await target.createCDPSession();
    const { targetInfo } = await other.send('Target.getTargetInfo');
    if (targetInfo.targetId !== targetId) {
      await control.send('Target.closeTarget', { targetId: targetInfo.targetId });
    }
  });

  let bounds = options.bounds;
  let unansweredChecks = 0;
  const regularCheck = setInterval(() => {
    // The window may be closing.
    checkBounds().catch(() => {});
    checkPage().catch(() => {});
  }, CHECK_MS);
  void ended.then(() => clearInterval(regularCheck));

  async function checkBounds(): Promise<void> {
    const { bounds: now } = await control.send('Browser.getWindowBounds', { windowId });
    const next = changedBounds(now, bounds);
    if (!next) return;
    bounds = next;
    options.onBoundsChanged(next);
    const { width, height } = options.minimumSize;
    if (next.maximized || (next.width >= width && next.height >= height)) return;
    // Chromium has no minimum window size, so the window is enlarged again afterwards.
    await control.send('Browser.setWindowBounds', {
      windowId,
      bounds: { width: Math.max(next.width, width), height: Math.max(next.height, height) },
    });
  }

  /**
   * While it is being controlled, Chromium never closes a hanging page's window, so the script is
   * terminated.
   */
  async function checkPage(): Promise<void> {
    unansweredChecks += 1;
    if (unansweredChecks === HANGING_CHECKS) await session.send('Runtime.terminateExecution');
    if (unansweredChecks > 1) return;
    await session.send('Runtime.evaluate', { expression: '0' }).finally(() => {
      unansweredChecks = 0;
    });
  }

  async function load(path = '/'): Promise<void> {
    // Fails when the page crashes or the window closes, which is reported separately.
    await session.send('Page.navigate', { url: `${PAGE_ORIGIN}${path}` }).catch(() => {});
  }

  const chooseFolder: AppWindow['chooseFolder'] = (dialog) => frames.layer.chooseFolder(dialog);
  let lastFolder: string | undefined;
  async function chooseFiles(dialog: FileDialog): Promise<string[] | null> {
    const paths = await frames.layer.chooseFiles({ startIn: lastFolder, ...dialog });
    if (paths?.[0]) lastFolder = dirname(paths[0]);
    return paths;
  }

  async function setWindowState(windowState: Protocol.Browser.WindowState): Promise<void> {
    await control.send('Browser.setWindowBounds', { windowId, bounds: { windowState } });
  }

  async function place(): Promise<void> {
    const { result } = await session.send('Runtime.evaluate', {
      expression:
        '({ x: screen.availLeft, y: screen.availTop, width: screen.availWidth, height: screen.availHeight })',
      returnByValue: true,
    });
    const { bounds: now } = await control.send('Browser.getWindowBounds', { windowId });
    bounds = options.placeOnDisplay(result.value, options.bounds);
    options.onBoundsChanged(bounds);
    if (bounds.maximized) return setWindowState('maximized');
    const { x: left, y: top, width, height } = bounds;
    if (left === now.left && top === now.top) return;
    await control.send('Browser.setWindowBounds', {
      windowId,
      bounds: { left, top, width, height },
    });
  }

  try {
    await Promise.all([
      frames.start(),
      answerRequests(control, { mainFrameId: targetId, ...options }),
      askWhereToSave(control, {
        folder: join(options.profileFolder, 'downloads'),
        layer: () => frames.layer,
      }),
      answerFileInputs(session, () => ({ chooseFiles, chooseFolder })),
      place(),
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
    load,
    async bringForward() {
      const { bounds: now } = await control.send('Browser.getWindowBounds', { windowId });
      if (now.windowState === 'minimized') await setWindowState('normal');
      await session.send('Page.bringToFront');
    },
    notify: (notice, payload) => send(evaluateInPage, { notice, payload }),
    async pageCaughtUp() {
      // Leaves the page a turn for its own work, such as drawing what it was sent.
      const turn = 'new Promise((resolve) => setTimeout(resolve))';
      await frames.evaluate(turn).catch(() => {});
    },
    setMenu: (layout) => frames.setMenu(layout),
    async toggleFullScreen() {
      const { bounds: now } = await control.send('Browser.getWindowBounds', { windowId });
      await setWindowState(now.windowState === 'fullscreen' ? 'normal' : 'fullscreen');
    },
    minimize: () => setWindowState('minimized'),
    async openDeveloperTools() {
      await control.send('Target.openDevTools', { targetId });
    },
    ask: (question) => frames.layer.ask(question),
    surfaces,
    chooseFolder,
    chooseSavePath: (dialog) => frames.layer.chooseSavePath(dialog),
    chooseFiles,
    pathOfPageFile: (token) =>
      frames.pathOfFile(`globalThis.${PAGE_RECEIVER}.takeFile(${token})`, 'page'),
    async close() {
      isClosing = true;
      await end(() =>
        checkBounds().finally(() => control.send('Target.closeTarget', { targetId })),
      );
    },
  };
}

/** Returns null when nothing worth remembering has changed. */
function changedBounds(now: Protocol.Browser.Bounds, last: WindowBounds): WindowBounds | null {
  const { windowState, left: x = 0, top: y = 0, width = last.width, height = last.height } = now;
  if (windowState === 'minimized' || windowState === 'fullscreen') return null;
  // A maximised window keeps the bounds it will return to.
  if (windowState === 'maximized') return last.maximized ? null : { ...last, maximized: true };
  const isSame =
    !last.maximized &&
    x === last.x &&
    y === last.y &&
    width === last.width &&
    height === last.height;
  return isSame ? null : { x, y, width, height, maximized: false };
}
