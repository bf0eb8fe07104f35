import { setTimeout as delay } from 'node:timers/promises';
import {
  type Browser,
  type CDPSession,
  launch,
  type LaunchOptions as PuppeteerOptions,
  type Target,
} from 'puppeteer-core';
import { type FirstPaint, firstPaintStyle } from '#bridge/first-paint.ts';
import { quietBrowser } from './browser-preferences.ts';
import { DesktopError } from './desktop-error.ts';
import { proxySwitches, signInToProxy } from './proxy.ts';

export interface LaunchOptions {
  browser: string;
  profileFolder: string;
  title: string;
  /** How the window looks until it shows the page. */
  firstPaint: FirstPaint;
  bounds: { x?: number; y?: number; width: number; height: number };
  /** The address of the proxy to the network, with its credentials. */
  proxy?: string | null;
  /** Hosts, with their ports, that are to be looked for elsewhere. */
  detours?: Record<string, string>;
  /** Without a window, for tests on machines without a display. */
  headless?: boolean;
  /** Opens a debugging port beside the private pipe, for tests only. */
  debuggable?: boolean;
}

export interface StartedBrowser {
  browser: Browser;
  ended: Promise<void>;
  /** By force when it takes too long. `ask` takes the place of the plain request to end. */
  end(ask?: () => Promise<unknown>): Promise<void>;
}

const END_LIMIT_MS = 5000;

/** Starts Chromium, driven over a pipe that nobody else has. Ending it is up to the caller. */
export async function startChromium(
  executablePath: string,
  args: string[],
  targetFilter?: PuppeteerOptions['targetFilter'],
  env = process.env,
): Promise<StartedBrowser> {
  const browser = await launch({
    executablePath,
    args,
    env,
    ignoreDefaultArgs: true,
    headless: false,
    pipe: true,
    defaultViewport: null,
    waitForInitialPage: false,
    targetFilter,
    handleSIGINT: false,
    handleSIGTERM: false,
    handleSIGHUP: false,
  });
  // The pipe is closed earlier, while the profile is still being written.
  const ended = new Promise<void>((resolve) => {
    browser.process()?.once('exit', () => resolve());
  });
  return {
    browser,
    ended,
    async end(ask = () => browser.close()) {
      ask().catch(() => {});
      await Promise.race([ended, delay(END_LIMIT_MS, undefined, { ref: false })]);
      browser.process()?.kill('SIGKILL');
      await ended;
    },
  };
}

interface BrowserProcess extends StartedBrowser {
  /** Drives the browser and its window. */
  control: CDPSession;
  windowId: number;
  /** Drives the page in the window. */
  session: CDPSession;
  targetId: string;
}

/** Starts Chromium with one window without browser controls. */
export async function launchBrowser(options: LaunchOptions): Promise<BrowserProcess> {
  if (!options.headless && !hasDisplay()) {
    throw new DesktopError('Quelix needs a display: neither DISPLAY nor WAYLAND_DISPLAY is set.');
  }
  // Without it, only its look suffers.
  await quietBrowser(options.profileFolder, options.firstPaint.mode).catch(() => {});
  let started: StartedBrowser | undefined;
  try {
    started = await startChromium(options.browser, commandLine(options), undefined, {
      ...gtkTheme(options.firstPaint),
      ...process.env,
    });
    const { browser, ended } = started;
    const isPage = (target: Target) => target.type() === 'page';
    const target = await Promise.race([browser.waitForTarget(isPage), ended]);
    if (!target) throw new Error('The browser ended before it showed a window');
    if (options.proxy) await signInToProxy(await target.createCDPSession(), options.proxy);
    const session = await target.createCDPSession();
    const { targetInfo } = await session.send('Target.getTargetInfo');
    const { targetId } = targetInfo;
    const control = await browser.target().createCDPSession();
    const { windowId } = await control.send('Browser.getWindowForTarget', { targetId });
    // On macOS, and without a display, a browser outlives its last window.
    browser.on('targetdestroyed', (gone) => {
      if (gone === target) browser.close().catch(() => {});
    });
    return { ...started, control, windowId, session, targetId };
  } catch (error) {
    // It would keep the profile from the next one.
    await started?.end();
    throw new DesktopError(`The browser could not be started (${options.browser}).`, {
      cause: error,
    });
  }
}

/** On Linux the system's theme colours a window before Chromium does. */
function gtkTheme({ mode }: FirstPaint): NodeJS.ProcessEnv {
  return mode === 'system' ? {} : { GTK_THEME: mode === 'dark' ? 'Adwaita:dark' : 'Adwaita' };
}

function hasDisplay(): boolean {
  if (process.platform !== 'linux') return true;
  return Boolean(process.env.DISPLAY || process.env.WAYLAND_DISPLAY);
}

/**
 * What no window of the application shows. The last two are lists below an address bar: hidden pages,
 * two for each window.
 */
export const UNUSED_FEATURES =
  'Translate,MediaRouter,OptimizationHints,WebUIOmniboxPopup,WebUIOmniboxAimPopup';

/** Every browser of the application starts with these, whether it shows a window or not. */
export function browserSwitches(profileFolder: string): string[] {
  return [
    `--user-data-dir=${profileFolder}`,
    '--no-first-run',
    '--no-default-browser-check',
    '--hide-crash-restore-bubble',
    '--disable-background-networking',
    '--disable-breakpad',
    '--disable-component-update',
    '--disable-default-apps',
    '--disable-extensions',
    '--disable-quic',
    '--disable-search-engine-choice-screen',
    '--disable-sync',
    // Runs go on while the window is covered or minimised.
    '--disable-background-timer-throttling',
    '--disable-backgrounding-occluded-windows',
    '--disable-renderer-backgrounding',
    // The page talks to the services on this machine's loopback address.
    `--disable-features=LocalNetworkAccessChecks,${UNUSED_FEATURES}`,
    // The profile holds no password; without these the system would ask for its keyring's.
    '--password-store=basic',
    '--use-mock-keychain',
    // Chromium refuses to run as root with its sandbox; the second switch hides its warning bar.
    ...(process.getuid?.() === 0 ? ['--no-sandbox', '--test-type'] : []),
  ];
}

function commandLine({ bounds, ...options }: LaunchOptions): string[] {
  // The first document already looks like the page, so that nothing flashes.
  const style = `<style>html{${firstPaintStyle(options.firstPaint)}}</style>`;
  const firstPage = `data:text/html,${encodeURIComponent(`${style}<title>${options.title}</title>`)}`;
  const lines = [
    ...browserSwitches(options.profileFolder),
    ...proxySwitches(options.proxy ?? null),
    options.headless ? '--headless' : `--app=${firstPage}`,
    `--class=${options.title}`,
    `--window-size=${bounds.width},${bounds.height}`,
  ];
  if (bounds.x !== undefined && bounds.y !== undefined) {
    lines.push(`--window-position=${bounds.x},${bounds.y}`);
  }
  const detours = Object.entries(options.detours ?? {}).map((ends) => `MAP ${ends.join(' ')}`);
  if (detours.length > 0) lines.push(`--host-resolver-rules=${detours.join(',')}`);
  if (options.debuggable) lines.push('--remote-debugging-port=0');
  if (options.headless) lines.push(firstPage);
  return lines;
}
