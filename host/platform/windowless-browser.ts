import type { CDPSession, Protocol } from 'puppeteer-core';
import { silenceBrowser } from './browser-preferences.ts';
import {
  browserSwitches,
  disableFeatures,
  type StartedBrowser,
  startChromium,
  UNUSED_FEATURES,
  UNWATCHABLE_FEATURES,
} from './browser-process.ts';
import { proxySwitches, signInToProxy } from './browser-proxy.ts';
import { noteOpening, sendOnPaused } from './pages-from-outside.ts';

interface WindowlessOptions {
  /** Full path of the browser. */
  browser: string;
  profileFolder: string;
  proxy?: string | null;
}

/** Starts a headless browser. The application's window can show its pages. */
export async function startWindowless(
  { browser, profileFolder, proxy }: WindowlessOptions,
  moreSwitches: string[] = [],
): Promise<StartedBrowser> {
  await silenceBrowser(profileFolder);
  const switches = [
    ...browserSwitches(profileFolder),
    ...proxySwitches(proxy ?? null),
    '--headless',
    '--no-startup-window',
    // Leaves out `LocalNetworkAccessChecks`, so that web pages can't reach this computer's services.
    disableFeatures([...UNUSED_FEATURES, ...UNWATCHABLE_FEATURES]),
    ...moreSwitches,
  ];
  // Pages are controlled through sessions of their own.
  return startChromium(browser, switches, (target) => target.type() === 'browser');
}

/** Starts a browser when it is first needed, and again if it has ended since. */
export function startWhenNeeded<Started extends StartedBrowser>(start: () => Promise<Started>) {
  let running: Promise<Started> | null = null;
  let lastEnd = Promise.resolve();
  return {
    run(): Promise<Started> {
      if (running) return running;
      // Two browsers can't use the same profile.
      const starting = lastEnd.then(start);
      const forget = () => {
        if (running === starting) running = null;
      };
      starting.then(({ ended }) => ended.then(forget), forget);
      running = starting;
      return starting;
    },
    end(): Promise<void> {
      const ending = running;
      running = null;
      lastEnd = lastEnd.then(async () => {
        const started = await ending?.catch(() => null);
        await started?.end();
      });
      return lastEnd;
    },
  };
}

/** Returns the page's target id. */
export async function createPage(control: CDPSession, url: string): Promise<string> {
  const opened = noteOpening(control);
  const creating = control.send('Target.createTarget', { url, newWindow: true });
  return (await creating.finally(opened)).targetId;
}

export async function openPage(control: CDPSession, url: string) {
  // Only one tab of a window is painted, so each page needs its own.
  const targetId = await createPage(control, url);
  const { sessionId } = await control.send('Target.attachToTarget', { targetId, flatten: true });
  const session = control.connection()?.session(sessionId);
  if (!session) throw new Error('The browser closed the page at once');
  return { session, sessionId, targetId };
}

/**
 * Pauses every page opened by another page before it loads anything, until it is resumed. `browser` is the
 * program that gets pages from outside.
 */
export async function catchOpenedPages(
  control: CDPSession,
  browser: string,
  onPage: (page: CDPSession, info: Protocol.Target.TargetInfo) => void,
): Promise<void> {
  control.on('Target.attachedToTarget', ({ sessionId, targetInfo, waitingForDebugger }) => {
    const page = control.connection()?.session(sessionId);
    if (!page || !waitingForDebugger) return;
    if (!sendOnPaused(control, page, targetInfo, browser)) onPage(page, targetInfo);
  });
  await control.send('Target.setAutoAttach', {
    autoAttach: true,
    waitForDebuggerOnStart: true,
    flatten: true,
    filter: [{ type: 'page' }],
  });
}

/** Signs the whole browser in to its proxy, on a page that is there for that alone. */
export async function signIn(control: CDPSession, proxy: string | null): Promise<void> {
  if (!proxy?.includes('@')) return;
  const { session, targetId } = await openPage(control, 'about:blank');
  await signInToProxy(session, proxy);
  await control.send('Target.closeTarget', { targetId });
}
