import { setTimeout as sleep } from 'node:timers/promises';
import type { Page } from 'puppeteer-core';
import { hasEverything } from './until-loaded.ts';

/** When a page has done nothing for so long, and nothing is to come, it has reacted. */
const STILL_MS = 80;
const POLLING_MS = 10;
/** How far ahead a page's timers count. Without looking at them, one waits for about as long. */
const AHEAD_MS = 700;
/** Under this name, a page knows what is to come in it. */
const KEY = 'work to come';

/** Call this for each tab that the agent uses, so that `unlessDone` knows what is to come in its next pages. */
export async function watchWork(tab: Page): Promise<void> {
  await tab.evaluateOnNewDocument(watchPage, KEY, AHEAD_MS);
}

/**
 * Waits for `patience`, but no longer than until it is certain that the tab's page has done all that follows from the
 * last action. Returns whether that is certain. It never is where a server or somebody else can send the page
 * something at any time.
 */
export async function unlessDone(tab: Page, patience: Promise<unknown>): Promise<boolean> {
  let isOver = false;
  const over = patience.then(() => {
    isOver = true;
    return false;
  });
  async function done(): Promise<boolean> {
    await sleep(STILL_MS);
    while (!isOver) {
      if (await isStill(tab)) return true;
      await sleep(POLLING_MS);
    }
    return false;
  }
  return Promise.race([done(), over]);
}

async function isStill(tab: Page): Promise<boolean> {
  if (!hasEverything(tab, STILL_MS)) return false;
  const frames = tab.frames();
  const asked = frames.map((frame) => frame.evaluate(askPage, KEY, STILL_MS).catch(() => false));
  const answers = await Promise.all(asked);
  // The browser tells of a request before the page answers.
  const isSame = tab.frames().length === frames.length && hasEverything(tab, STILL_MS);
  return isSame && answers.every(Boolean);
}

// The functions below run in the page, so they can't use anything defined outside.

function askPage(key: string, stillMs: number): Promise<boolean> | false {
  // Pages from before the tab was watched don't know.
  return Reflect.get(window, Symbol.for(key))?.(stillMs) ?? false;
}

/** Runs before the page's own scripts, since some keep the browser's functions for later. */
function watchPage(key: string, aheadMs: number): void {
  const { requestAnimationFrame: onFrame, requestIdleCallback: onIdle, setTimeout: later } = window;
  const now = () => performance.now();
  let activeAt = now();
  /** When something last happened that leads to another page, a new tab or a file. */
  let leftAt = Number.NEGATIVE_INFINITY;
  /** Whether it can hear from a server, a worker or another tab at any time. */
  let isConnected = false;
  /** When each timer is due. Those with an interval are due again and again. */
  const timers = new Map<unknown, { due: number; interval: number }>();

  function watch(
    names: string[],
    handler: ProxyHandler<(...given: unknown[]) => unknown>,
    owner: object = window,
  ): void {
    for (const name of names) {
      const own = Reflect.get(owner, name);
      // To the page, it looks and works like the browser's own.
      if (typeof own === 'function') Reflect.set(owner, name, new Proxy(own, handler));
    }
  }
  function forgetPast(): void {
    for (const [id, timer] of timers) {
      if (timer.due > now()) continue;
      activeAt = Math.max(activeAt, timer.due);
      if (timer.interval) timer.due = now() + timer.interval;
      else timers.delete(id);
    }
  }
  const setsTimer = (isRepeated: boolean) => ({
    apply(set: (...given: unknown[]) => unknown, self: unknown, given: unknown[]) {
      const id = Reflect.apply(set, self, given);
      const ms = Math.max(1, Number(given[1]) || 0);
      if (timers.size > 100) forgetPast();
      timers.set(id, { due: now() + ms, interval: isRepeated ? ms : 0 });
      return id;
    },
  });
  watch(['setTimeout'], setsTimer(false));
  watch(['setInterval'], setsTimer(true));
  watch(['clearTimeout', 'clearInterval'], {
    apply(clear, self, given) {
      timers.delete(given[0]);
      return Reflect.apply(clear, self, given);
    },
  });
  watch(['requestAnimationFrame'], {
    apply(request, self, given) {
      activeAt = now();
      return Reflect.apply(request, self, given);
    },
  });
  const connect = <Result>(result: Result): Result => {
    isConnected = true;
    return result;
  };
  watch(['WebSocket', 'EventSource', 'Worker', 'SharedWorker', 'BroadcastChannel'], {
    construct: (own, given, target) => connect(Reflect.construct(own, given, target)),
  });
  watch(['open'], { apply: (open, self, given) => connect(Reflect.apply(open, self, given)) });

  const leave = () => {
    leftAt = now();
  };
  window.navigation?.addEventListener('navigate', ({ destination, downloadRequest }) => {
    if (!destination.sameDocument || downloadRequest !== null) leave();
  });
  for (const event of ['click', 'submit']) {
    const opensTab = (one: EventTarget) => one instanceof Element && one.matches('[target]');
    const watchTarget = (given: Event) => {
      if (given.composedPath().some(opensTab) || document.querySelector('base[target]')) leave();
    };
    window.addEventListener(event, watchTarget, { capture: true });
  }

  const changes = new MutationObserver(() => {
    activeAt = now();
  });
  /** The document and its shadow trees, each of which only tells about itself. */
  const trees = new Set<WeakRef<Document | ShadowRoot>>();
  function watchTree<Tree extends Document | ShadowRoot>(tree: Tree): Tree {
    trees.add(new WeakRef(tree));
    const all = { childList: true, characterData: true, attributes: true, subtree: true };
    changes.observe(tree, all);
    return tree;
  }
  watchTree(document);
  const attach = {
    apply: (own: () => ShadowRoot, self: unknown, given: unknown[]) =>
      watchTree(Reflect.apply(own, self, given)),
  };
  watch(['attachShadow'], attach, Element.prototype);
  function isMoving(): boolean {
    for (const one of trees) {
      const tree = one.deref();
      if (!tree) trees.delete(one);
      if (tree?.getAnimations().some(({ playState }) => playState === 'running')) return true;
    }
    return false;
  }

  /** Whether the frame's page hasn't begun to come. Those of other sites, which can't be looked into, have. */
  const isEmpty = ({ src, contentDocument }: HTMLIFrameElement) =>
    /^(https?|blob):/.test(src) && contentDocument?.URL === 'about:blank';

  async function isDone(stillMs: number): Promise<boolean> {
    await new Promise((resolve) => {
      // Much is done only when the page is drawn next, or when there is nothing else to do.
      onFrame(() => onFrame(() => onIdle(resolve)));
      // Many pages have frames that nobody sees, and those are never drawn.
      if (window !== window.top) later(resolve, 2 * stillMs);
    });
    forgetPast();
    const isLoaded =
      document.readyState === 'complete' &&
      (location.href !== 'about:blank' || window !== window.top) &&
      !document.querySelector('meta[http-equiv=refresh i]') &&
      ![...document.querySelectorAll('iframe')].some(isEmpty);
    const isStill = now() - activeAt >= stillMs && now() - leftAt >= aheadMs && !isConnected;
    const hasTimer = [...timers.values()].some(({ due }) => due - now() < aheadMs);
    return isLoaded && isStill && !hasTimer && !isMoving();
  }
  Reflect.defineProperty(window, Symbol.for(key), { value: isDone });
}
