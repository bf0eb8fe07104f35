import { join } from 'node:path';
import type { PreviewViewEvent, PreviewViewHost, PreviewViewState } from '#bridge/preview-view.ts';
import type { StartedBrowser } from './browser-process.ts';
import { askWhereToSave } from './downloads.ts';
import { PreviewPage, type PreviewPageOptions } from './preview-page.ts';
import { PreviewPages } from './preview-pages.ts';
import type { ViewWindow } from './views/painted-view.ts';
import { Screens } from './views/screens.ts';
import type { AppWindow } from './window.ts';
import {
  catchOpenedPages,
  openPage,
  signIn,
  startWhenNeeded,
  startWindowless,
} from './windowless-browser.ts';

export interface PreviewBrowserOptions {
  /** The browser's full path. */
  browser: string;
  /** Returns the folder of the profile to start with. */
  openProfile(): Promise<string>;
  /** The proxy's address, including credentials. */
  proxy?: string | null;
  /** Returns the open window, if any. */
  window(): (ViewWindow & Pick<AppWindow, 'ask' | 'chooseSavePath'>) | null;
  onChanged(viewId: string, event: PreviewViewEvent, state: PreviewViewState): void;
}

/** A browser for the user's own browsing. Its pages are shown inside the window's page. */
export interface PreviewBrowser extends PreviewViewHost {
  /** Call when the window loads a new page, which doesn't know the previous one's views. */
  closeViews(): void;
  /** Ends the browser until it is needed again. */
  end(): Promise<void>;
}

type Running = PreviewPageOptions & StartedBrowser;

export function createPreviewBrowser(options: PreviewBrowserOptions): PreviewBrowser {
  const views = new Map<string, PreviewPages>();
  const { run, end } = startWhenNeeded(async () => {
    const started = await start(options, views);
    void started.ended.then(() => {
      for (const pages of views.values()) pages.close();
    });
    return started;
  });

  async function addPage(pages: PreviewPages): Promise<void> {
    const started = await run();
    const { session, targetId } = await openPage(started.control, 'about:blank');
    await pages.add(new PreviewPage(session, targetId, started));
  }

  function close(id: string): void {
    views.get(id)?.close();
    views.delete(id);
  }

  function closeViews(): void {
    for (const id of [...views.keys()]) close(id);
  }

  async function load(id: string, url: string): Promise<void> {
    if (!/^https?:\/\//i.test(url)) throw new Error('Only web pages can be opened here');
    const pages =
      views.get(id) ?? new PreviewPages((...change) => options.onChanged(id, ...change));
    views.set(id, pages);
    pages.url = url;
    await pages.open(() => addPage(pages));
    // The view was closed while the browser started.
    if (views.get(id) !== pages) return pages.close();
    await pages.last?.load(url);
  }

  return {
    load,
    go(id, step) {
      const pages = views.get(id);
      // The browser crashed, and its pages with it.
      const isLost = pages && !pages.last && step === 'reload';
      const gone = isLost ? load(id, pages.url) : pages?.go(step);
      gone?.catch(() => {});
    },
    place: (id, place) => views.get(id)?.place(place),
    close,
    closeViews,
    end() {
      closeViews();
      return end();
    },
  };
}

async function start(
  options: PreviewBrowserOptions,
  views: Map<string, PreviewPages>,
): Promise<Running> {
  const profileFolder = await options.openProfile();
  const started = await startWindowless({ ...options, profileFolder });
  try {
    return await prepare(started, join(profileFolder, 'downloads'), options, views);
  } catch (error) {
    // A browser left running would lock the profile.
    await started.end();
    throw error;
  }
}

async function prepare(
  started: StartedBrowser,
  downloads: string,
  { browser, proxy = null, window }: PreviewBrowserOptions,
  views: Map<string, PreviewPages>,
): Promise<Running> {
  const control = await started.browser.target().createCDPSession();
  const version = await control.send('Browser.getVersion');
  /** Since the last download. */
  let hasActed = false;
  const running: Running = {
    ...started,
    onUserAct() {
      hasActed = true;
    },
    control,
    screens: new Screens(),
    // Some servers reject browsers that call themselves headless.
    userAgent: version.userAgent.replace('Headless', ''),
    window,
  };
  await signIn(control, proxy);
  await watchPages(running, browser, views);
  await askWhereToSave(control, {
    folder: downloads,
    layer() {
      const open = window();
      if (!open) throw new Error('The window was closed');
      return open;
    },
    async claim() {
      const isAsked = hasActed;
      hasActed = false;
      return isAsked ? new AbortController().signal : null;
    },
  });
  return running;
}

/** Adds the pages that a view's page opens to that view, and removes closed ones. */
async function watchPages(
  running: Running,
  browser: string,
  views: Map<string, PreviewPages>,
): Promise<void> {
  const { control } = running;
  control.on('Target.targetDestroyed', ({ targetId }) => {
    for (const pages of views.values()) pages.remove(targetId);
  });
  await control.send('Target.setDiscoverTargets', { discover: true, filter: [{ type: 'page' }] });
  await catchOpenedPages(control, browser, (session, { targetId, openerId }) => {
    const opener = [...views.values()].find((pages) => pages.find(openerId));
    const added = opener?.add(new PreviewPage(session, targetId, running));
    const resumed = session.send('Runtime.runIfWaitingForDebugger');
    // The page answers nothing until it is resumed.
    Promise.all([added, resumed])
      .then(() => added ?? session.detach())
      .catch(() => {});
  });
}
