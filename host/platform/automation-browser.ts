import { setTimeout as delay } from 'node:timers/promises';
import type { CDPSession } from 'puppeteer-core';
import type { Rectangle } from '#bridge/records.ts';
import { openAgentsPort } from './agents-port/agents-port.ts';
import { SharedPipe } from './agents-port/shared-pipe.ts';
import type { StartedBrowser } from './browser-process.ts';
import { signInToProxy } from './browser-proxy.ts';
import { dropDeletedCookies, putInCookies, readSessionCookies } from './put-in-cookies.ts';
import { PaintedView, type ViewWindow } from './views/painted-view.ts';
import { closePopups } from './views/popups.ts';
import { Screens } from './views/screens.ts';
import type {
  AutomationBrowser,
  AutomationView,
  AutomationViewEvents,
  BrowserCookie,
} from './views.ts';
import { openPage, startWhenNeeded, startWindowless } from './windowless-browser.ts';

export interface AutomationBrowserOptions {
  /** The full path of the browser. */
  browser: string;
  /** Returns the profile to start with. */
  openProfile(): Promise<Profile>;
  /** The agents' port is the first free one from here on. */
  firstPort: number;
  /** The proxy's address, including credentials. */
  proxy?: string | null;
  /** Returns the open window, if any. */
  window(): ViewWindow | null;
  /** Opens the views that agents expect. Called whenever an agent connects. */
  openViews(): Promise<void>;
}

interface Profile {
  folder: string;
  /** The file with the cookies that the user saved for the agents. */
  savedCookies: string;
  /** Returns the cookies that are added when the profile is first used. */
  readCookies(): Promise<BrowserCookie[]>;
}

/** Above the layers of the page that contain the views' places. */
const LEVEL = 201;
const END_MS = 2000;

interface Running extends StartedBrowser {
  control: CDPSession;
  pipe: SharedPipe;
  screens: Screens;
  /** By target id. */
  views: Map<string, CDPSession>;
  /** Stays open until the first view does, because a browser without pages forgets its cookies. */
  firstPage: { sessionId: string; targetId: string } | null;
}

export async function createAutomationBrowser(
  options: AutomationBrowserOptions,
): Promise<AutomationBrowser> {
  /** By profile folder. A browser that ends for a while must not sign its agents out. */
  const sessionCookies = new Map<string, BrowserCookie[]>();
  let pipe: SharedPipe | null = null;
  const { run, end } = startWhenNeeded(async () => {
    const started = await start(options, sessionCookies);
    pipe = started.pipe;
    return started;
  });
  let isClosed = false;
  const agentsPort = await openAgentsPort(options.firstPort, async () => {
    await options.openViews();
    if (isClosed) throw new Error('The application is ending');
    return run();
  });

  return {
    port: agentsPort.port,
    async openView(address, events) {
      const started = await run();
      try {
        return await openView(started, options, address, events);
      } catch (error) {
        // An agent may have ended the browser. Its pages fail a moment before its process has
        // ended.
        const ended = started.ended.then(() => true);
        if (isClosed) throw error;
        if (!(await Promise.race([ended, delay(END_MS, false, { ref: false })]))) throw error;
        return openView(await run(), options, address, events);
      }
    },
    hasAgents: () => pipe?.hasClients ?? false,
    end,
    async close() {
      isClosed = true;
      agentsPort.close();
      await end();
    },
  };
}

async function start(
  options: AutomationBrowserOptions,
  sessionCookies: Map<string, BrowserCookie[]>,
): Promise<Running> {
  const { folder, savedCookies, readCookies } = await options.openProfile();
  const started = await startWindowless({ ...options, profileFolder: folder }, [
    '--window-size=1280,800',
  ]);
  try {
    const control = await started.browser.target().createCDPSession();
    const pipe = new SharedPipe(started.browser, control);
    const views = new Map<string, CDPSession>();
    const firstPage = await openPage(control, 'about:blank');
    if (options.proxy) await signInToProxy(firstPage.session, options.proxy);
    await closePopups(control, options.browser, (targetId) => views.get(targetId));
    const kept = sessionCookies.get(folder);
    if (kept) await putInCookies(control, kept);
    await dropDeletedCookies(control, savedCookies, folder);
    if (!kept) await putInCookies(control, await readCookies());
    return {
      ...started,
      end: () =>
        started.end(async () => {
          const left = await readSessionCookies(control).catch(() => []);
          sessionCookies.set(folder, left);
          await control.send('Browser.close');
        }),
      control,
      pipe,
      screens: new Screens(),
      views,
      firstPage,
    };
  } catch (error) {
    await started.end();
    throw error;
  }
}

/** Closes the page that kept the browser's cookies, before an agent can take it for a view. */
async function closeFirstPage(running: Running): Promise<void> {
  if (!running.firstPage) return;
  const { control, ended } = running;
  const { sessionId, targetId } = running.firstPage;
  running.firstPage = null;
  const closed = new Promise<void>((resolve) => {
    control.on('Target.detachedFromTarget', (detached) => {
      if (detached.sessionId === sessionId) resolve();
    });
  });
  const closing = control.send('Target.closeTarget', { targetId });
  // Fails if the page has already gone.
  await closing.then(() => Promise.race([closed, ended])).catch(() => {});
}

async function openView(
  running: Running,
  { window }: AutomationBrowserOptions,
  startAddress: string,
  events: AutomationViewEvents,
): Promise<AutomationView> {
  const { control, pipe, screens, views, ended } = running;
  const { session, sessionId, targetId } = await openPage(control, startAddress);
  views.set(targetId, session);
  let address = startAddress;
  let isOpen = false;

  function gone(): void {
    if (!isOpen) return;
    leave();
    view.hide().catch(() => {});
    events.onGone();
  }
  function leave(): void {
    isOpen = false;
    views.delete(targetId);
    control.off('Target.detachedFromTarget', onDetached);
  }
  function onDetached(detached: { sessionId: string }): void {
    if (detached.sessionId === sessionId) gone();
  }
  function navigated(next: string): void {
    address = next;
    events.onNavigated(next);
  }
  control.on('Target.detachedFromTarget', onDetached);
  void ended.then(gone);
  session.on('Inspector.targetCrashed', () => {
    gone();
    control.send('Target.closeTarget', { targetId }).catch(() => {});
  });
  session.on('Page.frameNavigated', ({ frame }) => {
    if (!frame.parentId) navigated(frame.url + (frame.urlFragment ?? ''));
  });
  session.on('Page.navigatedWithinDocument', ({ frameId, url }) => {
    if (frameId === targetId) navigated(url);
  });
  session.on('Page.windowOpen', ({ url }) => {
    if (/^https?:/.test(url)) session.send('Page.navigate', { url }).catch(() => {});
  });

  const view = new PaintedView({ control, session, targetId, screens, window });
  try {
    await Promise.all([view.start(), session.send('Inspector.enable')]);
    await closeFirstPage(running);
  } catch (error) {
    leave();
    throw error;
  }
  isOpen = true;

  const onTop = (place: Rectangle) => ({ ...place, level: LEVEL });
  return {
    address: () => address,
    isAtWork: () => pipe.isAtWork(targetId),
    show: (place) => view.show(onTop(place)),
    move: (place) => view.move(onTop(place)),
    hide: () => view.hide(),
    async capture({ quality }) {
      const { data } = await session.send('Page.captureScreenshot', { format: 'jpeg', quality });
      return Buffer.from(data, 'base64');
    },
    async close() {
      leave();
      // A hanging page doesn't answer.
      view.hide().catch(() => {});
      await session.send('Network.clearBrowserCache');
      await control.send('Target.closeTarget', { targetId });
    },
  };
}
