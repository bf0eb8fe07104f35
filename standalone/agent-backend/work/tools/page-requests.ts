import type { HTTPRequest, Page } from 'puppeteer-core';
import type { FullFrame } from './page-elements.ts';
import { until } from './page-keys.ts';

interface Begun {
  at: number;
  frame: FullFrame;
  /** The id of the document that was in the frame. */
  document: string;
}

const watched = new WeakMap<Page, OpenRequests>();

/** Call this for each tab that the agent uses, so that `untilQuiet` knows what it loads. */
export function watchRequests(tab: Page): void {
  watched.set(tab, new OpenRequests(tab));
}

/**
 * Waits until the tab has loaded nothing for `idleMs`, but at most for `limitMs`. Some requests never end, as pages
 * listen to their servers with them, so none is waited for when it is older than `limitMs`.
 */
export async function untilQuiet(tab: Page, idleMs: number, limitMs: number): Promise<void> {
  const requests = watched.get(tab);
  const startedAt = performance.now();
  const isQuiet = async () => {
    const quietSince = Math.max(startedAt, requests?.lastAwaited(limitMs) ?? 0);
    return tab.isClosed() || performance.now() - quietSince >= idleMs;
  };
  await until(isQuiet, limitMs);
}

/** The requests of a tab that have no answer yet. */
class OpenRequests {
  private readonly open = new Map<HTTPRequest, Begun>();
  private lastEnd = 0;

  constructor(tab: Page) {
    tab.on('request', (request) => {
      // Those of workers have no frame.
      const frame = (request.frame() ?? tab.mainFrame()) as FullFrame;
      this.open.set(request, { at: performance.now(), frame, document: frame._loaderId });
    });
    const end = (request: HTTPRequest) => {
      if (this.open.delete(request)) this.lastEnd = performance.now();
    };
    tab.on('response', (response) => end(response.request()));
    tab.on('requestfinished', end);
    tab.on('requestfailed', end);
  }

  /** Returns when a request was last worth waiting for, which may be now. */
  lastAwaited(limitMs: number): number {
    const now = performance.now();
    for (const [request, { at, frame, document }] of this.open) {
      // The browser doesn't tell about the end of what a page has left open.
      const isLeft = frame.detached || frame._loaderId !== document;
      if (isLeft || now - at >= limitMs) this.open.delete(request);
    }
    return this.open.size > 0 ? now : this.lastEnd;
  }
}
