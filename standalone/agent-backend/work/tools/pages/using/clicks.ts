import { once } from 'node:events';
import type { ElementHandle } from 'puppeteer-core';
import type { PageTabs } from '../tabs/tabs.ts';
import { hasFramesOfOthers } from './frames-of-other-sites.ts';

const OPENING_LIMIT_MS = 5000;

/** The ways to click on something in an agent's tabs. */
export class PageClicks {
  constructor(private readonly tabs: PageTabs) {}

  readonly withMouse = async (element: ElementHandle): Promise<void> => {
    if (await isCovered(element)) return this.press(element);
    const { tabs } = this;
    // The page reacts to this, and may move something else there.
    await tabs.dialogs.unlessAnswering(element.hover()).catch(() => {});
    await tabs.dialogs.unlessAnswering(this.pressMouse(element)).catch(() => this.press(element));
  };

  private async pressMouse(element: ElementHandle): Promise<void> {
    const { mouse } = element.frame.page();
    const { x, y } = await element.clickablePoint();
    await mouse.move(x, y);
    // Nothing may come between this and the click: a page could use the time to load another site there.
    if (hasFramesOfOthers(element)) return this.press(element, { isLikeMouse: true });
    await Promise.all([mouse.down(), mouse.up()]);
  }

  /**
   * Clicks without the mouse, which would meet whatever is above the element. Some menus only open if the page
   * believes that it was a mouse.
   */
  async press(element: ElementHandle, { isLikeMouse = false } = {}): Promise<void> {
    const pressing = element.evaluate(clickOn, isLikeMouse);
    await this.tabs.dialogs.unlessAnswering(pressing).catch((error: Error) => {
      // The click has already closed or left the page.
      if (!/context was destroyed|target closed|session closed/i.test(error.message)) throw error;
    });
  }

  /** Opens a link like a click, but without the scripts of the page. */
  async follow(link: ElementHandle): Promise<void> {
    const { tabs } = this;
    const open = tabs.opened();
    const opening = Promise.any([
      open.waitForNavigation({ timeout: OPENING_LIMIT_MS, waitUntil: 'domcontentloaded' }),
      once(tabs.openedTabs, 'opened', { signal: AbortSignal.timeout(OPENING_LIMIT_MS) }),
    ]);
    await link.evaluate((one) => {
      const { href, target, download } = one as HTMLAnchorElement;
      const saves = one.hasAttribute('download') && { download };
      Object.assign(document.createElement('a'), { href, target, ...saves }).click();
    });
    await opening.catch(() => {});
  }
}

/** Runs in the page, so it can't use anything defined outside. */
function clickOn(node: Element, isLikeMouse: boolean): void {
  const one = node as HTMLElement;
  if (isLikeMouse) {
    const { x, y, width, height } = one.getBoundingClientRect();
    const where = { clientX: x + width / 2, clientY: y + height / 2, view: window, detail: 1 };
    const how = { ...where, bubbles: true, cancelable: true, composed: true };
    const pointer = { ...how, pointerId: 1, pointerType: 'mouse', isPrimary: true };
    one.dispatchEvent(new PointerEvent('pointerdown', { ...pointer, buttons: 1 }));
    const goesOn = one.dispatchEvent(new MouseEvent('mousedown', { ...how, buttons: 1 }));
    if (goesOn) one.focus({ preventScroll: true });
    one.dispatchEvent(new PointerEvent('pointerup', pointer));
    one.dispatchEvent(new MouseEvent('mouseup', how));
  }
  one.click();
}

/** Whether a mouse would meet something else there, such as a banner, or the link in the middle of a row. */
function isCovered(element: ElementHandle): Promise<boolean> {
  return element.evaluate((one) => {
    const control = 'a, button, input, select, textarea, label, summary';
    const part = '[role=row], [role=cell], [role=gridcell], [role=listitem]';
    one.scrollIntoView({ block: 'center', inline: 'center', behavior: 'instant' });
    // Pages keep some fields too small to be seen, beside what they draw for them.
    const box = [...one.getClientRects()].find(({ width, height }) => width > 1 && height > 1);
    if (!box) return true;
    const root = one.getRootNode() as Document | ShadowRoot;
    const met = root.elementFromPoint(box.x + box.width / 2, box.y + box.height / 2);
    const inside = met?.closest(control);
    const isPart = !one.matches(`${control}, [role]:not(${part})`);
    if (isPart && inside && one.contains(inside)) return true;
    return !one.contains(met) && met?.closest('label')?.control !== one;
  });
}
