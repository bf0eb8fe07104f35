import { setTimeout as delay } from 'node:timers/promises';
import {
  type Browser,
  type CDPSession,
  launch,
  type LaunchOptions as PuppeteerOptions,
  type Target,
  TimeoutError,
} from 'puppeteer-core';
import { type FirstPaint, firstPaintStyle } from '#bridge/first-paint.ts';
import { fill, texts } from '#host/texts/index.ts';
import { quietWindow } from './browser-preferences.ts';
import { proxySwitches, signInToProxy } from './browser-proxy.ts';
import { DesktopError } from './desktop-error.ts';
import { systemLocale } from './system-locale.ts';
import { withUtf8 } from './utf8-environment.ts';
import type { WindowBounds } from './window-place.ts';

export interface LaunchOptions {
  browser: string;
  profileFolder: string;
  title: string;
  /** How the window looks until it shows the page. */
  firstPaint: FirstPaint;
  bounds: WindowBounds;
  /** The proxy's address, including credentials. */
  proxy?: string | null;
  /** Hosts with ports, and where requests to them go instead. */
  detours?: Record<string, string>;
  /** Runs without a window, for tests on machines without a display. */
  headless?: boolean;
  /** Opens a debugging port beside the private pipe, for tests only. */
  debuggable?: boolean;
}

export interface StartedBrowser {
  browser: Browser;
  ended: Promise<void>;
  /** Ends the browser, by force if it takes too long. `ask` replaces the plain request to quit. */
  end(ask?: () => Promise<unknown>): Promise<void>;
}

/** Until a new browser lets itself be controlled. The first start with a new profile is slow. */
const ANSWER_LIMIT_MS = 30_000;
/** Once it does, its window follows soon. */
const WINDOW_LIMIT_MS = 15_000;
/** Long, because a browser that is killed loses what its pages stored in the last minute. */
const END_LIMIT_MS = 30_000;

/**
 * Starts Chromium, controlled over a private pipe. The caller has to end it. Throws a `TimeoutError` if
 * it starts, but can't be controlled.
 */
export async function startChromium(
  executablePath: string,
  args: string[],
  targetFilter?: PuppeteerOptions['targetFilter'],
  env = process.env,
): Promise<StartedBrowser> {
  const utf8 = await withUtf8(env);
  const limit = new AbortController();
  const timer = setTimeout(() => limit.abort(), ANSWER_LIMIT_MS);
  const browser = await launch({
    signal: limit.signal,
    executablePath,
    args,
    env: utf8,
    ignoreDefaultArgs: true,
    headless: false,
    pipe: true,
    defaultViewport: null,
    waitForInitialPage: false,
    targetFilter,
    handleSIGINT: false,
    handleSIGTERM: false,
    handleSIGHUP: false,
  })
    .catch((error) => {
      throw limit.signal.aborted ? new TimeoutError('The browser did not answer') : error;
    })
    .finally(() => clearTimeout(timer));
  // The pipe closes earlier, while Chromium is still writing its profile.
  const ended = new Promise<void>((resolve) => {
    const process = browser.process();
    // It may already have ended.
    if (!process || process.exitCode !== null || process.signalCode !== null) resolve();
    else process.once('exit', () => resolve());
  });
  return {
    browser,
    ended,
    async end(ask = () => quit(browser)) {
      ask().catch(() => {});
      await Promise.race([ended, delay(END_LIMIT_MS, undefined, { ref: false })]);
      browser.process()?.kill('SIGKILL');
      await ended;
    },
  };
}

/** Puppeteer's `close` kills a browser that is already quitting, which then loses what it's saving. */
async function quit(browser: Browser): Promise<void> {
  const control = await browser.target().createCDPSession();
  await control.send('Browser.close');
}

interface BrowserProcess extends StartedBrowser {
  /** The browser's own session. */
  control: CDPSession;
  windowId: number;
  /** The session of the page in the window. */
  session: CDPSession;
  targetId: string;
}

/**
 * Starts Chromium with one window without browser controls. Returns null if the user has closed the
 * window right away.
 */
export async function launchBrowser(options: LaunchOptions): Promise<BrowserProcess | null> {
  if (!options.headless && !hasDisplay()) {
    throw new DesktopError(texts.noDisplay);
  }
  await quietWindow(options.profileFolder, options.firstPaint.mode);
  let started: StartedBrowser | undefined;
  try {
    started = await startChromium(options.browser, commandLine(options), undefined, {
      ...gtkTheme(options.firstPaint),
      ...process.env,
    });
    const { browser, ended } = started;
    const isPage = (target: Target) => target.type() === 'page';
    const target = await Promise.race([
      browser.waitForTarget(isPage, { timeout: WINDOW_LIMIT_MS }),
      ended,
    ]);
    if (!target) throw new Error('The browser ended before it showed a window');
    if (options.proxy) await signInToProxy(await target.createCDPSession(), options.proxy);
    const session = await target.createCDPSession();
    const { targetInfo } = await session.send('Target.getTargetInfo');
    const { targetId } = targetInfo;
    const control = await browser.target().createCDPSession();
    const { windowId } = await control.send('Browser.getWindowForTarget', { targetId });
    // On macOS, and in headless mode, the browser keeps running without a window.
    browser.on('targetdestroyed', (gone) => {
      if (gone === target) quit(browser).catch(() => {});
    });
    return { ...started, control, windowId, session, targetId };
  } catch (error) {
    // A browser left running would lock the profile.
    await started?.end();
    const isRefused = error instanceof TimeoutError;
    // A browser that crashed has another exit code, and one that doesn't start can't be controlled.
    if (!isRefused && started?.browser.process()?.exitCode === 0) return null;
    const reason = isRefused ? texts.browserNotControlled : texts.browserNotStarted;
    throw new DesktopError(fill(reason, options.browser), { cause: error });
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

/** They make calls to the browser's maker: for the time, and about the forms of each page. */
const CALLING_FEATURES = [
  'NetworkTimeServiceQuerying',
  'AutofillServerCommunication',
  'OptimizationHints',
];

/** What Edge draws over pages: a menu at selected text, a button on pictures, a card at misspelt words. */
const EDGE_CONTROLS = ['msWebOOUI', 'msPdfOOUI', 'msUseSpellCheckCorrectionsCard'];

/**
 * Features that the application never shows. The two about the "omnibox" are lists below an address
 * bar, for which every window gets two hidden pages.
 */
export const UNUSED_FEATURES = [
  'Translate',
  'MediaRouter',
  'PdfSaveToDrive',
  'WebUIOmniboxPopup',
  'WebUIOmniboxAimPopup',
  ...EDGE_CONTROLS,
];

/**
 * Features that agents' browsers must not have. This one gives sandboxed frames processes of their own, which have
 * loaded something before those who watch the page can know of it.
 */
export const UNWATCHABLE_FEATURES = ['IsolateSandboxedIframes'];

/** Of several such switches, only the last one counts. */
export function disableFeatures(features: string[] = []): string {
  return `--disable-features=${[...CALLING_FEATURES, ...features]}`;
}

/** Chromium connects to nobody on this port. */
const NOWHERE = 'http://127.0.0.1:9/';

/** The switches of every browser that the application starts, including those that outlive it. */
export function basicSwitches(profileFolder: string): string[] {
  return [
    `--user-data-dir=${profileFolder}`,
    '--no-first-run',
    '--no-default-browser-check',
    '--hide-crash-restore-bubble',
    '--disable-background-networking',
    '--disable-component-update',
    '--disable-quic',
    '--disable-search-engine-choice-screen',
    '--disable-sync',
    // On Windows they may otherwise start themselves anew, Edge to run as for an older system, Chrome
    // without an administrator's rights, and nobody could control them.
    '--edge-skip-compat-layer-relaunch',
    '--do-not-de-elevate',
    // It looks for updates and for signed-in accounts all the same.
    `--component-updater=url-source=${NOWHERE}`,
    `--gaia-url=${NOWHERE}`,
    disableFeatures(),
    ...languageSwitches(),
    // Hides the bar that warns of switches such as `--gaia-url`.
    '--test-type',
    // Chromium refuses to run as root with its sandbox.
    ...(process.getuid?.() === 0 ? ['--no-sandbox'] : []),
  ];
}

/**
 * On Linux, Chromium takes the language of its own texts for the user's, and Debian's has English
 * ones only.
 */
function languageSwitches(): string[] {
  return process.platform === 'linux' ? [`--accept-lang=${systemLocale()}`] : [];
}

/** The switches that all of the application's own browsers share, with or without a window. */
export function browserSwitches(profileFolder: string): string[] {
  return [
    ...basicSwitches(profileFolder),
    '--disable-breakpad',
    '--disable-default-apps',
    '--disable-extensions',
    // Tasks continue while the window is covered or minimised.
    '--disable-background-timer-throttling',
    '--disable-backgrounding-occluded-windows',
    '--disable-renderer-backgrounding',
    // The page talks to services on the loopback address.
    disableFeatures([
      'LocalNetworkAccessChecks',
      // A process that waits for another page. There is only one.
      'SpareRendererForSitePerProcess',
      ...UNUSED_FEATURES,
    ]),
    // The profile contains no passwords. Without these switches, the system would ask the user to
    // unlock the keyring.
    '--password-store=basic',
    '--use-mock-keychain',
  ];
}

/** Keeps frames from taking the keyboard while the user types elsewhere in the page. */
export const FOCUS_SWITCH = '--enable-features=BlockingFocusWithoutUserActivation';

/**
 * The address of a window's first document. Until its title counts, Chromium shows what the address
 * has between "data:" and "?".
 */
export function firstPageAddress(title: string, html: string): string {
  return `data:text/html;${title}?,${encodeURIComponent(html)}`;
}

function commandLine({ bounds, ...options }: LaunchOptions): string[] {
  // The first document already looks like the page, so that nothing flashes.
  const style = `<style>html{${firstPaintStyle(options.firstPaint)}}</style>`;
  const firstPage = firstPageAddress(options.title, `${style}<title>${options.title}</title>`);
  const lines = [
    ...browserSwitches(options.profileFolder),
    FOCUS_SWITCH,
    // Writes what the page has stored after a second. It may take a minute otherwise, and when the user
    // logs out, the system ends every process at once.
    '--enable-aggressive-domstorage-flushing',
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
