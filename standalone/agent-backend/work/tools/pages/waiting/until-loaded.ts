import { createHash } from 'node:crypto';
import type { HTTPRequest, Page } from 'puppeteer-core';
import type { FullFrame } from '../reading/unheard-by-screen-readers.ts';
import { until } from '../using/keys.ts';

/** Whoever asks for the same so often by itself does so all the time. */
const HABIT = 3;
/** A page that has loaded nothing for so long has settled. */
const QUIET_MS = 300;
const SETTLING_LIMIT_MS = 5000;
/** Some servers only begin to put a file together when it is asked for. */
const ANSWERING_LIMIT_MS = 120_000;

/** What the agent does with a page. */
type Phase = 'opens it' | 'acts on it' | 'leaves it alone';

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
 * Stays with the last page if the next one never answers: as long as a tab waits for a page, the browser says nothing
 * about the tab. Whatever sends something is waited for, since nobody can know what became of it.
 */
export function giveUpSilent(
  tab: Page,
  tell: (address: string) => void,
  limitMs = ANSWERING_LIMIT_MS,
): void {
  let waiting: NodeJS.Timeout | undefined;
  tab.on('request', (request) => {
    if (!request.isNavigationRequest() || request.frame() !== tab.mainFrame()) return;
    clearTimeout(waiting);
    if (request.method() !== 'GET') return;
    waiting = setTimeout(async () => {
      if (request.response() || request.failure()) return;
      const { client } = tab.mainFrame() as FullFrame;
      await client.send('Page.stopLoading').catch(() => {});
      tell(request.url());
    }, limitMs).unref();
  });
}

/** Call this before each action, and after what came of it was read: until then, requests may follow from it. */
export function notePhase(tab: Page, phase: Phase): void {
  const requests = watched.get(tab);
  if (requests) requests.phase = phase;
}

/**
 * Waits until the tab has loaded nothing for `idleMs`, but at most for `limitMs`. Some requests never end, as pages
 * listen to their servers with them, so none is waited for when it is older than `limitMs`.
 */
export async function untilQuiet(
  tab: Page,
  idleMs = QUIET_MS,
  limitMs = SETTLING_LIMIT_MS,
): Promise<void> {
  const requests = watched.get(tab);
  const startedAt = performance.now();
  const isQuiet = async () => {
    const quietSince = Math.max(startedAt, requests?.lastAwaited(limitMs) ?? 0);
    return tab.isClosed() || performance.now() - quietSince >= idleMs;
  };
  await until(isQuiet, limitMs);
}

/** Waits until the tab's page has come and loads nothing more. */
export async function untilSettled(open: Page): Promise<void> {
  // A new tab is empty until its page arrives. Some stay empty, and some pages never finish loading.
  const hasArrived = (limit: number) =>
    (document.readyState === 'complete' && location.href !== 'about:blank') ||
    performance.now() > limit;
  const how = { timeout: SETTLING_LIMIT_MS, polling: 100 };
  await open.waitForFunction(hasArrived, how, SETTLING_LIMIT_MS).catch(() => {});
  await untilQuiet(open);
}

/** Whether the tab has all that it has requested, to the last byte, and that for so long. */
export function hasEverything(tab: Page, forMs: number): boolean {
  const requests = watched.get(tab);
  return requests !== undefined && performance.now() - requests.lastUnfinished() >= forMs;
}

/** What a tab has requested and doesn't have yet. */
class OpenRequests {
  private readonly unanswered = new Map<HTTPRequest, Begun>();
  private lastAnswer = 0;
  /** An answer may begin long before its end. */
  private readonly unfinished = new Map<HTTPRequest, Begun>();
  private lastEnd = 0;
  /** How often the page has asked for the same by itself, by digests: what it sends can be long. */
  private readonly asked = new Map<string, number>();
  phase: Phase = 'opens it';

  constructor(tab: Page) {
    tab.on('request', (request) => {
      // Requests of workers have no frame.
      const frame = (request.frame() ?? tab.mainFrame()) as FullFrame;
      if (request.isNavigationRequest() && frame === tab.mainFrame()) {
        this.asked.clear();
        this.phase = 'opens it';
      }
      if (this.isHabit(request)) return;
      const begun = { at: performance.now(), frame, document: frame._loaderId };
      this.unanswered.set(request, begun);
      this.unfinished.set(request, begun);
    });
    const answer = (request: HTTPRequest) => {
      if (this.unanswered.delete(request)) this.lastAnswer = performance.now();
    };
    const end = (request: HTTPRequest) => {
      answer(request);
      if (this.unfinished.delete(request)) this.lastEnd = performance.now();
    };
    tab.on('response', (response) => answer(response.request()));
    tab.on('requestfinished', end);
    tab.on('requestfailed', end);
  }

  /** Returns when a request was last worth waiting for, which may be now. */
  lastAwaited(limitMs: number): number {
    const now = performance.now();
    for (const [request, begun] of this.unanswered) {
      if (isLeft(begun) || now - begun.at >= limitMs) this.unanswered.delete(request);
    }
    return this.unanswered.size > 0 ? now : this.lastAnswer;
  }

  /** Returns when something was last still to come, which may be now. */
  lastUnfinished(): number {
    for (const [request, begun] of this.unfinished) {
      if (isLeft(begun)) this.unfinished.delete(request);
    }
    return this.unfinished.size > 0 ? performance.now() : this.lastEnd;
  }

  /** Some pages ask their servers for news several times a second. Nobody waits for that. */
  private isHabit(request: HTTPRequest): boolean {
    if (!/^(fetch|xhr)$/.test(request.resourceType())) return false;
    const sent = request.postData();
    // The browser doesn't tell about long texts. Many pages send everything to the same address.
    if (request.hasPostData() && !sent) return false;
    const asked = `${request.method()} ${request.url()} ${sent ?? ''}`;
    // Many say since when, or how often they have asked. While a page opens, it may be loading its parts one by one.
    const same = digestOf(asked);
    const alike = digestOf(`alike ${asked.replace(/\d+/g, '')}`);
    const times = Math.max(this.asked.get(same) ?? 0, this.asked.get(alike) ?? 0);
    if (this.phase !== 'acts on it') this.count(same);
    if (this.phase === 'leaves it alone') this.count(alike);
    return times >= HABIT;
  }

  private count(digest: string): void {
    this.asked.set(digest, (this.asked.get(digest) ?? 0) + 1);
  }
}

function digestOf(text: string): string {
  return createHash('sha256').update(text).digest('base64');
}

/** The browser doesn't tell about the end of what a page has left open. */
function isLeft({ frame, document }: Begun): boolean {
  return frame.detached || frame._loaderId !== document;
}
