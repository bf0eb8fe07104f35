import type { Page } from 'puppeteer-core';
import { withoutScripts } from '../asking/effect-of-step.ts';

/** How long a page gets to react to a step. */
const STEP_MS = 50;

/** Whether any part of the page continues further down. */
export function canScrollOn(page: Page): Promise<boolean> {
  return runIn(page, 0);
}

/** Scrolls down until something on the page changes. Returns false if it can't go further. */
export function scrollOn(page: Page): Promise<boolean> {
  return runIn(page, STEP_MS);
}

async function runIn(page: Page, stepMs: number): Promise<boolean> {
  try {
    const top = await page.$('html');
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
  if (stepMs === 0) return part !== undefined;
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
