import { setTimeout as delay } from 'node:timers/promises';
import type { CDPSession } from 'puppeteer-core';
import type { Rectangle } from '#bridge/records.ts';
import { type FindDownload, saveDownloads } from './agents-port/agents-downloads.ts';
import { openAgentsPort } from './agents-port/agents-port.ts';
import { SharedPipe } from './agents-port/shared-pipe.ts';
import { AutomationPages } from './automation-pages.ts';
import type { StartedBrowser } from './browser-process.ts';
import { signInToProxy } from './browser-proxy.ts';
import { ignoreGone } from './ignore-gone.ts';
import { dropDeletedCookies, putInCookies, readSessionCookies } from './put-in-cookies.ts';
import type { ViewWindow } from './views/painted-view.ts';
import { Screens } from './views/screens.ts';
import type {
  AutomationBrowser,
  AutomationView,
  AutomationViewEvents,
  BrowserCookie,
} from './views.ts';
import {
  catchOpenedPages,
  openPage,
  startWhenNeeded,
  startWindowless,
} from './windowless-browser.ts';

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
  /** Returns the id of an empty page for an agent, if any. Never replaces the page `kept` by it. */
  giveView?(kept: string): Promise<string | null>;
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
  findDownload: FindDownload;
  screens: Screens;
  views: Set<AutomationPages>;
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
    return { ...(await run()), giveView: options.giveView };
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
    const views = new Set<AutomationPages>();
    const pipe = new SharedPipe(started.browser, control, (targetId) => {
      for (const pages of views) pages.bringToFront(targetId);
    });
    const findDownload = await saveDownloads(control);
    const firstPage = await openPage(control, 'about:blank');
    if (options.proxy) await signInToProxy(firstPage.session, options.proxy);
    await watchPages(control, options.browser, views);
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
      findDownload,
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
  const { session, targetId } = await openPage(control, startAddress);
  let isOpen = false;
  const onGone = () => {
    views.delete(pages);
    if (isOpen) events.onGone();
  };
  const pages = new AutomationPages({ control, screens, window, events: { ...events, onGone } });
  views.add(pages);
  try {
    await pages.add(session, targetId, startAddress);
    await closeFirstPage(running);
  } catch (error) {
    views.delete(pages);
    throw error;
  }
  isOpen = true;
  void ended.then(() => pages.end());

  const onTop = (place: Rectangle) => ({ ...place, level: LEVEL });
  return {
    address: () => pages.last?.address ?? startAddress,
    targetIds: () => pages.targetIds,
    isAtWork: () => pages.targetIds.some((id) => pipe.isAtWork(id)),
    show: (place) => pages.show(onTop(place)),
    move: (place) => pages.move(onTop(place)),
    hide: () => pages.hide(),
    async capture({ quality }) {
      if (!pages.last) throw new Error('The view has gone');
      const picture = { format: 'jpeg', quality } as const;
      const { data } = await pages.last.session.send('Page.captureScreenshot', picture);
      return Buffer.from(data, 'base64');
    },
    close() {
      views.delete(pages);
      return pages.close();
    },
  };
}

/** Keeps each view up to date about its pages, also those that they open themselves. */
async function watchPages(
  control: CDPSession,
  browser: string,
  views: Set<AutomationPages>,
): Promise<void> {
  control.on('Target.detachedFromTarget', ({ sessionId }) => {
    for (const pages of views) pages.remove(sessionId);
  });
  await catchOpenedPages(control, browser, (session, { targetId, openerId = '', url }) => {
    const opener = [...views].find((pages) => pages.targetIds.includes(openerId));
    const added = opener?.add(session, targetId, url);
    const resumed = session.send('Runtime.runIfWaitingForDebugger');
    // The page answers nothing until it is resumed.
    ignoreGone(Promise.all([added, resumed]).then(() => added ?? session.detach()));
  });
}
