import type { ElementHandle } from 'puppeteer-core';
import type { PageTabs } from './page-tabs.ts';

const OPENING_LIMIT_MS = 5000;
const NOTHING_OPENED =
  'The link opened no page. The browser may have saved a file to its folder for downloads.';

/** The ways to click on something in an agent's tabs. */
export class PageClicks {
  constructor(private readonly tabs: PageTabs) {}

  readonly withMouse = async (element: ElementHandle): Promise<void> => {
    if (await isCovered(element)) await this.press(element);
    else await this.tabs.unlessAnswering(element.click()).catch(() => this.press(element));
  };

  /** Clicks without the mouse, which would meet whatever is above the element. */
  async press(element: ElementHandle): Promise<void> {
    const pressing = element.evaluate((one) => (one as HTMLElement).click());
    await this.tabs.unlessAnswering(pressing).catch((error: Error) => {
      // The click has already closed or left the page.
      if (!/context was destroyed|target closed|session closed/i.test(error.message)) throw error;
    });
  }

  /** Opens a link like a click, but without the scripts of the page. */
  async follow(link: ElementHandle): Promise<void> {
    const { tabs } = this;
    const open = tabs.opened();
    const limit = { timeout: OPENING_LIMIT_MS };
    const opening = Promise.any([
      open.waitForNavigation({ ...limit, waitUntil: 'domcontentloaded' }),
      open.browser().waitForTarget((one) => tabs.isNew(one), limit),
    ]);
    const before = tabs.notes;
    await link.evaluate((one) => {
      const { href, target, download } = one as HTMLAnchorElement;
      const saves = one.hasAttribute('download') && { download };
      Object.assign(document.createElement('a'), { href, target, ...saves }).click();
    });
    // Some links only download something. If they do it in a tab of their own, nobody tells.
    await opening.catch(() => {
      if (tabs.notes === before) tabs.note(NOTHING_OPENED);
    });
  }
}

/** Whether a mouse would meet something else there, such as a banner. */
function isCovered(element: ElementHandle): Promise<boolean> {
  return element.evaluate((one) => {
    one.scrollIntoView({ block: 'center', inline: 'center', behavior: 'instant' });
    const box = [...one.getClientRects()].find(({ width, height }) => width * height >= 1);
    if (!box) return true;
    const root = one.getRootNode() as Document | ShadowRoot;
    const met = root.elementFromPoint(box.x + box.width / 2, box.y + box.height / 2);
    return !one.contains(met) && met?.closest('label')?.control !== one;
  });
}
