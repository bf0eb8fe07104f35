import type { Rectangle } from '#bridge/records.ts';
import type { AutomationBrowser, AutomationView } from '#host/platform/index.ts';
import type { Service, ServiceContext } from '../service.ts';

const VIEW_IDS = ['1', '2', '3', '4', '5', '6', '7', '8'];
const MINIMUM_SIZE = 100;
/** An empty view that nobody has used for this long is no longer needed. */
const IDLE_MS = 10 * 60_000;
/** How long an agent may take to connect to the view that it was given. */
const HANDOVER_MS = 10_000;
const CHECK_MS = 60_000;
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
  /** Whether an agent asked for a view and got this one. */
  isGiven: boolean;
  /** When somebody last needed it. */
  usedAt: number;
}

/** The pages of the agents' browser, which the user can watch and take over in the window. */
export function createAutomationViews(
  { log, notify }: ServiceContext,
  browser: AutomationBrowser,
): Service & {
  openAll(): Promise<void>;
  hideAll(): Promise<void>;
  endAll(): Promise<void>;
  give(kept: string): Promise<string | null>;
  stop(): Promise<void>;
} {
  const views = new Map<string, View>();
  let place: Rectangle = { x: 0, y: 0, width: MINIMUM_SIZE, height: MINIMUM_SIZE };
  let isStopped = false;
  const regularCheck = setInterval(endUnused, CHECK_MS);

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
      isGiven: false,
      usedAt: Date.now(),
    };
    views.set(id, view);
    view.opened.then(
      (page) => {
        view.page = page;
        // It was no longer needed before it had opened.
        if (views.get(id) !== view) void close(view);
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

  async function close(view: View): Promise<void> {
    if (views.get(view.id) === view) views.delete(view.id);
    await attempt(view, 'close', view.page?.close());
  }

  async function endAll(): Promise<void> {
    views.clear();
    await browser.end();
  }

  /**
   * Frees the memory of empty views that nobody uses. Views and browser open again when they are needed.
   * What an agent has left open stays, because its session may go on there.
   */
  async function endUnused(): Promise<void> {
    const now = Date.now();
    const unused = [...views.values()].filter((view) => {
      if (view.isShown || view.page?.isAtWork()) view.usedAt = now;
      return !isActive(view) && now - view.usedAt >= IDLE_MS;
    });
    if (unused.length < views.size) await Promise.all(unused.map(close));
    else if (!browser.hasAgents()) await endAll();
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
    for (const view of views.values()) {
      // The agent that has just connected will choose one of these, so don't close them now.
      if (!isActive(view)) view.usedAt = Date.now();
    }
    await Promise.allSettled(VIEW_IDS.map((id) => (views.get(id) ?? open(id)).opened));
  }

  /** Returns the views that a run may use. */
  async function offer(): Promise<View[]> {
    await openAll();
    const free = [...views.values()].filter((view) => !isActive(view));
    const fresh = free.filter((view) => !view.isOffered);
    return fresh.length > 0 ? fresh : free;
  }

  /**
   * Returns the id of an empty page for an agent that was offered none. If there is none, the hidden view
   * that has been idle longest is renewed, but never the one with the page `kept`.
   */
  async function give(kept: string): Promise<string | null> {
    await openAll();
    const idle = [...views.values()].filter((view) => view.page && !view.page.isAtWork());
    const free = idle.find((view) => !isActive(view) && !view.isGiven);
    const view = free ?? renewOldest(idle.filter(({ page }) => !page?.targetIds().includes(kept)));
    if (!view) return null;
    view.isGiven = true;
    const page = await view.opened;
    return page.targetIds()[0] ?? null;
  }

  function renewOldest(idle: View[]): View | null {
    const isComing = (view: View) => !isActive(view) && Date.now() - view.usedAt < HANDOVER_MS;
    const [oldest] = idle
      .filter((view) => !view.isShown && !isComing(view))
      .sort((one, other) => one.usedAt - other.usedAt);
    if (!oldest) return null;
    notify('webview-navigated', oldest.id, startAddress(oldest.id));
    const renewed = open(oldest.id);
    void close(oldest);
    return renewed;
  }

  return {
    openAll,
    hideAll,
    endAll,
    give,
    async stop() {
      isStopped = true;
      clearInterval(regularCheck);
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
        if (!view) return;
        open(id);
        await close(view);
      },
      async 'capture-webview'(id) {
        const view = views.get(id);
        if (!view?.page) return null;
        // The user is watching its pictures.
        view.usedAt = Date.now();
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
