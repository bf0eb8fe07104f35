import { setTimeout as sleep } from 'node:timers/promises';
import type { Browser, ConnectOptions, Page } from 'puppeteer-core';
import type { ChatRunRequest, RunBrowser } from '#api/backend.ts';
import { socketOf } from '#browsers/devtools.ts';

const CONSENT_LIMIT_MS = 60_000;

type Driven = Pick<RunBrowser, 'port' | 'endpoint'>;

/**
 * The browser pages for a run's agents: views that the user can watch, and the user's own browsers.
 */
export class Browsers {
  private readonly views: RunBrowser[];
  private readonly own: Driven[];
  /** The index of the next browser to use, so that agents share them evenly. */
  private turn = 0;
  private readonly connected: Browser[] = [];
  /**
   * The original addresses of views that an agent has taken. The view may still be showing them.
   */
  private readonly taken = new Set<string>();

  constructor({ cdp_browsers = [], browser_port }: ChatRunRequest, pool: Driven[]) {
    this.own = [...pool, ...cdp_browsers.filter(({ isExternal }) => isExternal)];
    this.views = cdp_browsers.filter(({ isExternal }) => !isExternal);
    // This port also gives access to unused views.
    if (browser_port) this.views.push({ id: '', port: browser_port, isExternal: false });
  }

  get isOffered(): boolean {
    return this.own.length + this.views.length > 0;
  }

  /** Returns a page for one agent alone. */
  async take(): Promise<Page> {
    // Browsers that the user has connected come first.
    const page = (await this.openInOwn()) ?? (await this.takeView());
    if (page) return page;
    throw new Error('No browser is free. Work without one, or tell the user.');
  }

  private async openInOwn(): Promise<Page | null> {
    const first = this.turn++ % this.own.length;
    for (const own of [...this.own.slice(first), ...this.own.slice(0, first)]) {
      // Another program may be using the port by now, and may never answer.
      const socket = await socketOf(own.port).catch(() => null);
      if (!socket) continue;
      const connecting = this.connect({ browserWSEndpoint: socket });
      // The browser in which the user works asks them first.
      const limit = sleep(CONSENT_LIMIT_MS, null, { ref: false });
      const browser = await Promise.race([connecting, limit]);
      const page = await browser?.newPage().catch(() => null);
      if (page) return page;
    }
    return null;
  }

  private async takeView(): Promise<Page | null> {
    while (this.views[0]) {
      const { targetUrl, endpoint, port } = this.views[0];
      const connecting = this.connect({ browserURL: endpoint ?? `http://127.0.0.1:${port}` });
      if (targetUrl) this.views.shift();
      const isFree = (address: string) =>
        targetUrl
          ? address === targetUrl
          : address.startsWith('about:blank#') && !this.taken.has(address);
      const browser = await connecting;
      const view = browser?.targets().find((one) => one.type() === 'page' && isFree(one.url()));
      if (view) this.taken.add(view.url());
      const page = await view?.page();
      if (page) return page;
      if (!targetUrl) this.views.shift();
    }
    return null;
  }

  private async connect(place: ConnectOptions): Promise<Browser | null> {
    const { connect } = await import('puppeteer-core');
    const browser = await connect({ ...place, defaultViewport: null }).catch(() => null);
    if (browser) this.connected.push(browser);
    return browser;
  }

  /** Leaves the pages open for the user to see. */
  async leave(): Promise<void> {
    await Promise.all(this.connected.map((browser) => browser.disconnect()));
  }
}
