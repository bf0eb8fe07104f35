import { setTimeout as delay } from 'node:timers/promises';
import type { Protocol } from 'puppeteer-core';
import type { Rectangle } from '#bridge/records.ts';
import { type CallMessage, decode, encode, type HostMessage, PAGE_RECEIVER } from '#bridge/wire.ts';
import { type LaunchOptions, launchBrowser } from './browser-process.ts';
import type {
  EditCommand,
  FolderDialog,
  MenuLayout,
  Question,
  SaveDialog,
} from './drawn/contract.ts';
import { fileOperations } from './drawn/host-side.ts';
import { chooseFiles, type FileChoice } from './file-chooser.ts';
import { isPageAddress, PAGE_ORIGIN } from './page-address.ts';
import { type PageFile, PageFrames } from './page-frames.ts';

export interface WindowBounds {
  x?: number;
  y?: number;
  width: number;
  height: number;
  maximized: boolean;
}

export interface WindowOptions extends LaunchOptions {
  bounds: WindowBounds;
  minimumSize: { width: number; height: number };
  /** Decides where the window stands, given the display nearest to it. */
  placeOnDisplay(display: Rectangle, bounds: WindowBounds): WindowBounds;
  /** Runs in the page's top frame before the page's own scripts. */
  pageScript: string;
  /** Answers a request to the page's origin; `path` is the address's path with its query. */
  readPageFile(path: string): Promise<PageFile | null>;
  /** A call of the page's own top frame; the answer, or the error's message, goes back to it. */
  onCall(name: string, parameters: unknown[]): Promise<unknown>;
  /** What a call from anywhere else is told. */
  refusal(name: string): string;
  onMenuItem(id: string): void;
  /** The user asks to close the window. It stays open until `close` is called. */
  onCloseAsked(): void;
  onBoundsChanged(bounds: WindowBounds): void;
  /** An address outside the application that the user asked for; it isn't loaded. */
  onOutsideAddress(address: string): void;
  onPageLost(reason: 'crashed' | 'load-failed'): void;
  /** The window is gone, for whatever reason. */
  onClosed(): void;
}

export interface AppWindow {
  /** Loads the page, or loads it anew. */
  load(path?: string): Promise<void>;
  bringForward(): Promise<void>;
  notify(name: string, payload: unknown[]): void;
  setMenu(layout: MenuLayout): void;
  toggleFullScreen(): Promise<void>;
  minimize(): Promise<void>;
  openDeveloperTools(): Promise<void>;
  ask(question: Question): Promise<number>;
  /** Absolute paths, or null when cancelled. */
  chooseFiles(choice: FileChoice): Promise<string[] | null>;
  chooseFolder(dialog: FolderDialog): Promise<string | null>;
  chooseSavePath(dialog: SaveDialog): Promise<string | null>;
  /** The path on disk of a File that the page keeps under this token for the host. */
  pathOfPageFile(token: number): Promise<string>;
  /** Closes the window without asking the page. */
  close(): Promise<void>;
}

/** Windows can be moved without any notice of it, so their place is looked up. */
const BOUNDS_CHECK_MS = 1000;
const CLOSE_LIMIT_MS = 5000;

export async function openWindow(options: WindowOptions): Promise<AppWindow> {
  const { browser, session, targetId } = await launchBrowser(options);
  const control = await browser.target().createCDPSession();
  const { windowId } = await control.send('Browser.getWindowForTarget', { targetId });

  let pageAsksToLeave = false;
  let hostLeaves = false;

  const frames = new PageFrames(session, {
    pageScript: options.pageScript,
    readPageFile: options.readPageFile,
    onPageCall: (text) => void answerCall(text),
    refuseCall(text) {
      const { id, name } = decode(text) as CallMessage;
      return id === undefined ? null : receiving({ answerTo: id, error: options.refusal(name) });
    },
    onOutsideAddress: options.onOutsideAddress,
    layerHost: {
      ...fileOperations,
      platform: process.platform,
      chooseMenuItem: options.onMenuItem,
      runEditCommand: (command) => void runEditCommand(command),
      openLink: options.onOutsideAddress,
      toggleMenuBar: () => frames.layer.toggleMenuBar(),
    },
  });

  /** The expression that hands a message to the page script. */
  function receiving(message: HostMessage): string {
    return `globalThis.${PAGE_RECEIVER}?.(${JSON.stringify(encode(message))})`;
  }

  function tell(message: HostMessage): void {
    // The page may be loading or gone: then there is nobody who waits for it.
    frames.evaluate(receiving(message)).catch(() => {});
  }

  async function answerCall(text: string): Promise<void> {
    const { id, name, parameters } = decode(text) as CallMessage;
    try {
      const value = await options.onCall(name, parameters);
      if (id !== undefined) tell({ answerTo: id, value });
    } catch (error) {
      if (id !== undefined) tell({ answerTo: id, error: (error as Error).message });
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

  session.on('Page.frameRequestedNavigation', ({ frameId }) => {
    if (frameId === targetId) pageAsksToLeave = true;
  });
  session.on('Page.frameNavigated', ({ frame }) => {
    if (frame.parentId) return;
    pageAsksToLeave = false;
    // Whatever brought another document here, the window belongs to the page.
    if (!isPageAddress(frame.url) && !frame.url.startsWith('data:')) void load();
  });
  session.on('Page.javascriptDialogOpening', ({ type }) => {
    if (type !== 'beforeunload') return;
    const leaves = pageAsksToLeave || hostLeaves;
    pageAsksToLeave = false;
    session.send('Page.handleJavaScriptDialog', { accept: leaves }).catch(() => {});
    if (!leaves) options.onCloseAsked();
  });
  session.on('Page.domContentEventFired', () => {
    // Chromium lets a page veto only after the user has done something in it.
    frames.evaluate('0', { userGesture: true }).catch(() => {});
  });
  session.on('Inspector.targetCrashed', () => options.onPageLost('crashed'));

  browser.on('targetcreated', async (target) => {
    // The application has one window; what a frame still manages to open is closed at once.
    if (target.type() !== 'page' || target.url().startsWith('devtools:')) return;
    const other = await target.createCDPSession();
    const { targetInfo } = await other.send('Target.getTargetInfo');
    if (targetInfo.targetId !== targetId) {
      await control.send('Target.closeTarget', { targetId: targetInfo.targetId });
    }
  });

  let bounds = options.bounds;
  const boundsCheck = setInterval(() => {
    // The window may be closing.
    checkBounds().catch(() => {});
  }, BOUNDS_CHECK_MS);
  browser.once('disconnected', () => {
    clearInterval(boundsCheck);
    options.onClosed();
  });

  async function checkBounds(): Promise<void> {
    const { bounds: now } = await control.send('Browser.getWindowBounds', { windowId });
    const next = changedBounds(now, bounds);
    if (!next) return;
    bounds = next;
    options.onBoundsChanged(next);
    const { width, height } = options.minimumSize;
    if (next.maximized || (next.width >= width && next.height >= height)) return;
    // Chromium knows no smallest size: the window grows back when it was made too small.
    await control.send('Browser.setWindowBounds', {
      windowId,
      bounds: { width: Math.max(next.width, width), height: Math.max(next.height, height) },
    });
  }

  async function load(path = '/'): Promise<void> {
    hostLeaves = true;
    const { errorText } = await session.send('Page.navigate', { url: `${PAGE_ORIGIN}${path}` });
    hostLeaves = false;
    if (errorText) options.onPageLost('load-failed');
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
    const wanted = options.placeOnDisplay(result.value, options.bounds);
    if (wanted.maximized || (wanted.x === now.left && wanted.y === now.top)) return;
    const { x: left, y: top, width, height } = wanted;
    await control.send('Browser.setWindowBounds', {
      windowId,
      bounds: { left, top, width, height },
    });
  }

  await Promise.all([frames.start(), place()]);

  return {
    load,
    async bringForward() {
      const { bounds: now } = await control.send('Browser.getWindowBounds', { windowId });
      if (now.windowState === 'minimized') await setWindowState('normal');
      await session.send('Page.bringToFront');
    },
    notify: (notice, payload) => tell({ notice, payload }),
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
    chooseFolder: (dialog) => frames.layer.chooseFolder(dialog),
    chooseSavePath: (dialog) => frames.layer.chooseSavePath(dialog),
    chooseFiles: (choice) => chooseFiles(frames, choice),
    pathOfPageFile: (token) =>
      frames.pathOfFile(`globalThis.${PAGE_RECEIVER}.takeFile(${token})`, 'page'),
    async close() {
      if (!browser.connected) return;
      const closed = new Promise((resolve) => browser.once('disconnected', resolve));
      await checkBounds().catch(() => {});
      hostLeaves = true;
      await control.send('Target.closeTarget', { targetId }).catch(() => {});
      await Promise.race([closed, delay(CLOSE_LIMIT_MS)]);
      if (browser.connected) browser.process()?.kill('SIGKILL');
    },
  };
}

/** Null when nothing changed that is worth remembering. */
function changedBounds(now: Protocol.Browser.Bounds, last: WindowBounds): WindowBounds | null {
  const { windowState, left: x = 0, top: y = 0, width = last.width, height = last.height } = now;
  if (windowState === 'minimized' || windowState === 'fullscreen') return null;
  // A maximised window remembers the place to which it goes back.
  if (windowState === 'maximized') return last.maximized ? null : { ...last, maximized: true };
  const isSame =
    !last.maximized &&
    x === last.x &&
    y === last.y &&
    width === last.width &&
    height === last.height;
  return isSame ? null : { x, y, width, height, maximized: false };
}
