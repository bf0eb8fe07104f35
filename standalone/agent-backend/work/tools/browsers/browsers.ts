import { setTimeout as sleep } from 'node:timers/promises';
import type { Browser, CDPSession, ConnectOptions, Page, Target } from 'puppeteer-core';
import type { ChatRunRequest, RunBrowser } from '#api/backend.ts';
import { socketOf } from '#browsers/devtools.ts';
import { say } from '../../../../texts/index.ts';
import type { ToolUse } from '../tool.ts';
import type { LeftTabs } from './left-tabs.ts';
import type { Watched } from './local-pages/watched-tab.ts';

const CONSENT_LIMIT_MS = 60_000;
/** How long a page that exists gets to answer. */
const PAGE_LIMIT_MS = 30_000;

/** How long the host gets to answer. The browser may have to start first. */
const HOST_LIMIT_MS = 60_000;

/** Two teams that need one more each would otherwise wait for each other. */
const MOST_WAITING_MS = 2 * 60_000;
const CHECK_MS = 2000;

type Driven = Pick<RunBrowser, 'port'>;

/**
 * The browser pages for a run's agents: views that the user can watch, and the user's own browsers.
 */
export class Browsers {
  readonly isOffered: boolean;
  /** Views that nobody used when the run began. Other runs may have been offered the same ones. */
  private readonly views: RunBrowser[];
  /** Where the host gives further views to agents. */
  private readonly viewPort: number | undefined;
  private readonly own: Driven[];
  /** The index of the next browser to use, so that agents share them evenly. */
  private turn = 0;
  /** With their ports. */
  private readonly connected = new Map<Browser, number>();
  private readonly farewells: (() => Watched[])[] = [];
  private hasTakenView = false;

  constructor({ cdp_browsers = [], browser_port }: ChatRunRequest, pool: Driven[]) {
    this.own = [...pool, ...cdp_browsers.filter(({ isExternal }) => isExternal)];
    this.views = cdp_browsers.filter(({ isExternal }) => !isExternal);
    this.viewPort = browser_port ?? this.views[0]?.port;
    this.isOffered = this.own.length > 0 || this.viewPort !== undefined;
  }

  /** Whether agents work in browsers that the user has connected, and therefore in their windows. */
  get areUsersOwn(): boolean {
    return this.own.length > 0;
  }

  /** Returns a page for one agent alone. It never replaces the page with the id `kept`. */
  async take(how: Pick<ToolUse, 'signal' | 'tell'>, kept = ''): Promise<Page> {
    // Browsers that the user has connected come first.
    const page = (await this.openInOwn()) ?? (await this.takeView(how, kept));
    if (page) return page;
    throw new Error('No browser is free. Work without one, or tell the user.');
  }

  /** Returns those of the tabs that are still open. */
  async find({ port, ids, used }: LeftTabs): Promise<{ tabs: Page[]; used?: Page }> {
    const isOffered = port === this.viewPort || this.own.some((one) => one.port === port);
    const browser = isOffered ? await this.connect(port) : null;
    if (!browser) return { tabs: [] };
    const pages = await Promise.all(ids.map((id) => pageWith(id, browser)));
    return {
      tabs: pages.filter((page) => page !== null),
      used: pages[ids.indexOf(used)] ?? undefined,
    };
  }

  /** Returns where `find` finds the tabs again. */
  placeOf(tabs: Page[], used: Page): Pick<LeftTabs, 'port' | 'ids' | 'used'> {
    const browser = used.browser();
    const together = tabs.filter((tab) => tab.browser() === browser);
    return {
      port: this.connected.get(browser) ?? 0,
      ids: together.map((tab) => idOf(tab.target())),
      used: idOf(used.target()),
    };
  }

  /** Whether it is the agents' own browser, whose pages are views. */
  hasViews(browser: Browser): boolean {
    return this.connected.get(browser) === this.viewPort;
  }

  /** Returns the path of a file that the agents' own browser has saved. */
  async findDownload(id: string): Promise<string | null> {
    const { path = null } = await this.askHost(`download/${id}`, 'GET');
    return path;
  }

  private async openInOwn(): Promise<Page | null> {
    const first = this.turn++ % this.own.length;
    for (const { port } of [...this.own.slice(first), ...this.own.slice(0, first)]) {
      const browser = await this.connect(port);
      const page = await browser?.newPage().catch(() => null);
      if (page) return page;
    }
    return null;
  }

  /** The host gives each view to one agent alone. If none is free, it has one again when another task ends. */
  private async takeView(
    { signal, tell }: Pick<ToolUse, 'signal' | 'tell'>,
    kept: string,
  ): Promise<Page | null> {
    let isTold = false;
    const began = Date.now();
    for (;;) {
      const { id } = await this.askHost(`view/${kept}`, 'PUT');
      if (id === undefined) return this.takeOfferedView();
      const browser = id && this.viewPort ? await this.connect(this.viewPort) : null;
      if (id && browser) {
        this.hasTakenView = true;
        return pageWith(id, browser);
      }
      const isFull = id === null;
      if (!isFull || (this.hasTakenView && Date.now() - began > MOST_WAITING_MS)) return null;
      if (!isTold) tell?.(say('All browsers are in use. The agent waits until another task ends.'));
      isTold = true;
      await sleep(CHECK_MS, null, { signal });
    }
  }

  /** For hosts that only offer views. */
  private async takeOfferedView(): Promise<Page | null> {
    for (let view = this.views.shift(); view; view = this.views.shift()) {
      const { port, targetUrl } = view;
      const targets = (await this.connect(port))?.targets() ?? [];
      const page = await targets
        .find((one) => one.type() === 'page' && one.url() === targetUrl)
        ?.page();
      if (page) return page;
    }
    return null;
  }

  private async askHost(
    path: string,
    method: 'GET' | 'PUT',
  ): Promise<{ id?: string | null; path?: string | null }> {
    const address = `http://127.0.0.1:${this.viewPort}/json/${path}`;
    const signal = AbortSignal.timeout(HOST_LIMIT_MS);
    const asking = this.viewPort ? fetch(address, { method, signal }) : Promise.reject();
    return asking.then((answer) => answer.json()).catch(() => ({}));
  }

  private async connect(port: number): Promise<Browser | null> {
    const place = await this.placeAt(port).catch(() => null);
    if (!place) return null;
    const { connect } = await import('puppeteer-core');
    const connecting = connect({ ...place, defaultViewport: null }).then(
      (browser) => {
        this.connected.set(browser, port);
        return browser;
      },
      () => null,
    );
    // The browser in which the user works asks them first.
    return Promise.race([connecting, sleep(CONSENT_LIMIT_MS, null, { ref: false })]);
  }

  private async placeAt(port: number): Promise<ConnectOptions> {
    // The host may have to start its browser.
    if (port === this.viewPort) return { browserURL: `http://127.0.0.1:${port}` };
    // Another program may be using the port by now, and may never answer. A busy browser is only late.
    const socket = socketOf(port).catch(() => socketOf(port));
    return { browserWSEndpoint: await socket };
  }

  /** `farewell` is called when the task ends, and returns the tabs that are still watched then. */
  beforeLeaving(farewell: () => Watched[]): void {
    this.farewells.push(farewell);
  }

  /** Leaves the pages open for the user to see, and for the session's next task. */
  async leave(): Promise<void> {
    const watched = this.farewells.flatMap((farewell) => farewell());
    for (const { browser, id } of watched) {
      // Others may have the view when there are no more.
      if (this.hasViews(browser)) void this.askHost(`left/${id}`, 'PUT');
    }
    const needed = new Set(watched.map(({ browser }) => browser));
    const left = [...this.connected.keys()].filter((browser) => !needed.has(browser));
    await Promise.all(left.map((browser) => browser.disconnect()));
  }
}

async function pageWith(id: string, browser: Browser): Promise<Page | null> {
  const target = browser.targets().find((one) => idOf(one) === id);
  const page = target?.page().catch(() => null);
  return (await Promise.race([page, sleep(PAGE_LIMIT_MS, null, { ref: false })])) ?? null;
}

/**
 * Returns a session that controls the whole browser. There is a target for each program that does so, and Puppeteer's
 * `browser.target()` may be that of another task, which fails if that is just ending.
 */
export async function controlOf(browser: Browser): Promise<CDPSession> {
  for (const target of browser.targets().filter((one) => one.type() === 'browser')) {
    const control = await target.createCDPSession().catch(() => null);
    if (control) return control;
  }
  throw new Error('The browser is ending');
}

/** Puppeteer has this for itself, so its types leave it out. */
export function idOf(target: Target): string {
  return (target as Target & { _targetId: string })._targetId;
}
