import type { Frame, Page } from 'puppeteer-core';
import { withoutScripts } from '../asking/effect-of-step.ts';

/** How long a page gets to react to a step. */
const STEP_MS = 50;

/** How much of the window a frame fills at least that belongs to the page. Smaller ones are mostly advertisements. */
const LEAST_OF_WINDOW = 1 / 3;

/** Whether a part of the page continues further down, and may load more there. */
export function canScrollOn(page: Page): Promise<boolean> {
  return runInFrames(page, 0);
}

/** Scrolls down until something on the page changes. Returns false if it can't go further. */
export function scrollOn(page: Page): Promise<boolean> {
  return runInFrames(page, STEP_MS);
}

/** Goes on in large frames if the page around them has come to its end. */
async function runInFrames(page: Page, stepMs: number): Promise<boolean> {
  const top = page.mainFrame();
  if (await runIn(top, stepMs)) return true;
  const frames = page.frames().filter((frame) => frame !== top);
  const [whole = 0, ...areas] = await Promise.all([top, ...frames].map(areaOf));
  for (const [index, frame] of frames.entries()) {
    const isLarge = (areas[index] ?? 0) >= whole * LEAST_OF_WINDOW;
    if (isLarge && (await runIn(frame, stepMs))) return true;
  }
  return false;
}

function areaOf(frame: Frame): Promise<number> {
  return frame.evaluate(() => innerWidth * innerHeight).catch(() => 0);
}

async function runIn(frame: Frame, stepMs: number): Promise<boolean> {
  try {
    const top = await frame.$('html');
    return top !== null && (await (await withoutScripts(top)).evaluate(scroll, stepMs));
  } catch {
    // The page has gone on to another.
    return false;
  }
}

/** Runs in the page, so it can't use anything defined outside. Only looks if `stepMs` is 0. */
async function scroll(top: Element, stepMs: number): Promise<boolean> {
  const most = 100;
  const leastArea = (innerWidth * innerHeight) / 10;
  const areaOf = (one: Element) => one.clientWidth * one.clientHeight;
  const overflowOf = (one: Element) => getComputedStyle(one).overflowY;
  const root = document.scrollingElement ?? top;
  const DIALOG = 'dialog[open], [role=dialog], [role=alertdialog]';
  /** Some pages don't let themselves be scrolled. */
  const stuck = new Set<Element>();

  function isOnTop(one: Element): boolean {
    const { left, right, top: start, bottom } = one.getBoundingClientRect();
    const x = (Math.max(left, 0) + Math.min(right, innerWidth)) / 2;
    const y = (Math.max(start, 0) + Math.min(bottom, innerHeight)) / 2;
    return one.contains(document.elementFromPoint(x, y));
  }
  /**
   * Whether the page has a large list that may go on, or is mostly empty until one gets there. Forms, plans and
   * the like have all that they have.
   */
  function mayGrow(): boolean {
    const heightOf = (one: Element) => (one as HTMLElement).offsetHeight ?? 0;
    const sum = (heights: number[]) => heights.reduce((whole, height) => whole + height, 0);
    const fields = 'textarea, input:read-write:not([type=number])';
    return [...document.querySelectorAll('body, body *')].some((box) => {
      const parts = [...box.children];
      const isEmpty = parts.length > 0 && heightOf(box) > 2 * innerHeight;
      if (isEmpty && sum(parts.map(heightOf)) < heightOf(box) / 2) return true;
      if (parts.length < 3) return false;
      const alike = new Map<string, Element[]>();
      for (const part of parts) {
        if (part.matches('button, [role=button]') || part.querySelector(fields)) continue;
        alike.set(part.tagName, [...(alike.get(part.tagName) ?? []), part]);
      }
      return [...alike.values()].some((items) => {
        const [first, last] = [items[0], items.at(-1)].map((one) => one?.getBoundingClientRect());
        const height = (last?.bottom ?? 0) - (first?.top ?? 0);
        const isList = items.length >= 3 && items.length > parts.length / 2;
        return isList && height > root.scrollHeight / 3;
      });
    });
  }
  function continues(one: Element): boolean {
    if (one.scrollHeight - one.clientHeight - one.scrollTop < 2 || stuck.has(one)) return false;
    // In a dialog, one often has to have read a small box of terms.
    const isLarge = areaOf(one) >= leastArea || one.closest(DIALOG) !== null;
    if (!isLarge || one.matches('textarea')) return false;
    // Dialogs keep what is behind them from being scrolled, or cover it.
    if (one === root) return ![top, document.body].some((part) => overflowOf(part) === 'hidden');
    return /auto|scroll/.test(overflowOf(one)) && isOnTop(one);
  }
  /** Lists often have a place of their own, beside menus that continue, too. */
  function findLargest(): Element | undefined {
    const found = [root, ...document.querySelectorAll('body, body *')].filter(continues);
    return found.sort((one, other) => areaOf(other) - areaOf(one))[0];
  }

  let part = findLargest();
  if (stepMs === 0) return part !== undefined && (part !== root || mayGrow());
  let hasMoved = false;
  let hasChanged = false;
  const watching = new MutationObserver(() => {
    hasChanged = true;
  });
  watching.observe(document, { childList: true, characterData: true, subtree: true });
  for (let step = 0; part && !hasChanged && step < most; step++) {
    const before = part.scrollTop;
    part.scrollBy({ top: part.clientHeight * 0.9, behavior: 'instant' });
    if (part.scrollTop === before) stuck.add(part);
    else hasMoved = true;
    await new Promise((resolve) => setTimeout(resolve, stepMs));
    if (!continues(part)) part = findLargest();
  }
  watching.disconnect();
  return hasMoved;
}
