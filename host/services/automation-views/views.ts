import type { Rectangle } from '#bridge/records.ts';
import type { AutomationBrowser, AutomationView } from '#host/platform/index.ts';
import type { Service, ServiceContext } from '../service.ts';

const VIEW_IDS = ['1', '2', '3', '4', '5', '6', '7', '8'];
const MINIMUM_SIZE = 100;
/** An agent that leaves a page alone for this long has forgotten it. */
const IDLE_MS = 10 * 60_000;
const CAPTURE_QUALITY = 60;

const startAddress = (id: string) => `about:blank#quelix-browser-toolkit-${id}`;

interface View {
  id: string;
  opened: Promise<AutomationView>;
  /** Null until it has opened. */
  page: AutomationView | null;
  address: string;
  capture: Promise<Uint8Array> | null;
  isShown: boolean;
  /** Whether a run was offered this view. */
  isOffered: boolean;
  /** When it last navigated or was last shown. */
  usedAt: number;
}

/** The pages of the agents' browser, which the user can watch and take over in the window. */
export function createAutomationViews(
  { log, notify }: ServiceContext,
  browser: AutomationBrowser,
): Service & { openAll(): Promise<void>; hideAll(): Promise<void>; stop(): Promise<void> } {
  const views = new Map<string, View>();
  let place: Rectangle = { x: 0, y: 0, width: MINIMUM_SIZE, height: MINIMUM_SIZE };
  let isStopped = false;

  /** Whether an agent is using the view: its page has left the start address. */
  const isActive = (view: View) => view.address !== startAddress(view.id);

  function open(id: string): View {
    const view: View = {
      id,
      opened: browser.openView(startAddress(id), {
        onNavigated: (address) => navigated(view, address),
        onGone: () => lost(view),
      }),
      page: null,
      address: startAddress(id),
      capture: null,
      isShown: false,
      isOffered: false,
      usedAt: Date.now(),
    };
    views.set(id, view);
    view.opened.then(
      (page) => {
        view.page = page;
      },
      (error: Error) => {
        if (views.get(id) === view) views.delete(id);
        if (!isStopped) log.error(`[PROJECT BROWSER] Could not open view ${id}: ${error.message}`);
      },
    );
    return view;
  }

  function navigated(view: View, address: string): void {
    const isBeginning = address === view.address && !isActive(view);
    if (isBeginning || views.get(view.id) !== view) return;
    const wasWatched = isActive(view) && view.isShown;
    view.address = address;
    view.usedAt = Date.now();
    if (wasWatched && isActive(view)) return;
    if (view.isShown && isActive(view)) void attempt(view, 'show', view.page?.show(place));
    else void attempt(view, 'hide', view.page?.hide());
    notify('webview-navigated', view.id, address);
  }

  /** Reopened on demand, because the agents may have ended the whole browser. */
  function lost(view: View): void {
    if (views.get(view.id) === view) views.delete(view.id);
  }

  async function renew(view: View): Promise<void> {
    views.delete(view.id);
    const page = await view.opened.catch(() => null);
    if (isStopped) return;
    // Somebody may have asked for it while the old one was still opening.
    if (!views.has(view.id)) open(view.id);
    await attempt(view, 'close', page?.close());
  }

  /** Failures here only mean that the view or the window is closing. */
  async function attempt(view: View, action: string, work?: Promise<void>): Promise<void> {
    await work?.catch((error: Error) =>
      log.warn(`[PROJECT BROWSER] Could not ${action} view ${view.id}: ${error.message}`),
    );
  }

  async function hideAll(): Promise<void> {
    await Promise.all(
      [...views.values()].map((view) => {
        if (view.isShown) view.usedAt = Date.now();
        view.isShown = false;
        return attempt(view, 'hide', view.page?.hide());
      }),
    );
  }

  /** Resolves when every view has opened, or has failed and been logged. */
  async function openAll(): Promise<void> {
    if (isStopped) return;
    await Promise.allSettled(VIEW_IDS.map((id) => (views.get(id) ?? open(id)).opened));
  }

  /** Returns the views that a run may use. */
  async function offer(): Promise<View[]> {
    await openAll();
    const free = [...views.values()].filter((view) => !isActive(view));
    const fresh = free.filter((view) => !view.isOffered);
    if (fresh.length > 0) return fresh;
    if (free.length > 0) return free;

    const [idle] = [...views.values()]
      .filter((view) => !view.isShown && Date.now() - view.usedAt >= IDLE_MS)
      .sort((a, b) => a.usedAt - b.usedAt);
    if (!idle) return [];
    await renew(idle);
    const renewed = views.get(idle.id);
    await renewed?.opened.catch(() => {});
    return renewed?.page ? [renewed] : [];
  }

  return {
    openAll,
    hideAll,
    async stop() {
      isStopped = true;
      views.clear();
      await browser.close();
    },
    operations: {
      'set-size'({ x, y, width, height }) {
        place = {
          x,
          y,
          width: Math.max(MINIMUM_SIZE, width),
          height: Math.max(MINIMUM_SIZE, height),
        };
        for (const view of views.values()) {
          if (view.isShown && isActive(view)) void attempt(view, 'move', view.page?.move(place));
        }
      },
      async 'show-webview'(id) {
        try {
          if (isStopped || !VIEW_IDS.includes(id)) throw new Error('There is no such view');
          const view = views.get(id) ?? open(id);
          view.isShown = true;
          const page = await view.opened;
          notify('webview-navigated', id, view.address);
          // It may have been hidden again while it was opening.
          if (view.isShown && isActive(view)) await page.show(place);
          return { success: true };
        } catch (error) {
          log.error(`[PROJECT BROWSER] Could not show view ${id}: ${(error as Error).message}`);
          return { success: false, error: `Failed to create webview ${id}` };
        }
      },
      'hide-all-webview': hideAll,
      async 'webview-destroy'(id) {
        const view = views.get(id);
        if (view) await renew(view);
      },
      async 'capture-webview'(id) {
        const view = views.get(id);
        if (!view?.page) return null;
        // The page asks repeatedly, even while a view hangs.
        view.capture ??= view.page.capture({ quality: CAPTURE_QUALITY }).finally(() => {
          view.capture = null;
        });
        try {
          const picture = await view.capture;
          return `data:image/jpeg;base64,${Buffer.from(picture).toString('base64')}`;
        } catch (error) {
          // It was closed in the meantime.
          if (views.get(id) !== view) return null;
          throw error;
        }
      },
      'get-browser-port'() {
        log.info('[PROJECT BROWSER] Getting browser port');
        return browser.port;
      },
      async 'describe-embedded-browsers'() {
        const offered = await offer();
        for (const view of offered) view.isOffered = true;
        const { port } = browser;
        log.info(
          `[PROJECT BROWSER] Embedded runtime requested: port=${port}, available_targets=${offered.length}`,
        );
        return {
          port,
          targetAvailable: offered.length > 0,
          targets: offered.map(({ id, address }) => ({ url: address, webContentsId: Number(id) })),
        };
      },
    },
  };
}
