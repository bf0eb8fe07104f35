import type { CDPSession, Protocol } from 'puppeteer-core';
import { IN_USE, OWN_WORLD } from './limits-in-page.ts';
import { type Watched, withoutFragment } from './watched-tab.ts';

/** By the ids of the tabs. */
const all = new Map<string, TabAfterTask>();

/** Returns the tab with this id if a task has left it open, and nobody has gone on there. */
export function findAfterTask(id: string): TabAfterTask | undefined {
  return all.get(id);
}

/** A tab that its task has left open. It is watched until the next task or the user goes on there. */
export class TabAfterTask {
  /** Whether the user has sent it to the page that is about to come. */
  isMovedByUser = false;

  constructor(
    readonly tab: Watched,
    /** Whether a page of this computer can send it elsewhere. */
    private readonly hasOwnPartner: () => boolean,
    private readonly onEnd: () => void,
  ) {
    all.set(tab.id, this);
    const { browser, session } = tab;
    const end = () => void this.end();
    browser.once('disconnected', end);
    session.connection()?.on('sessiondetached', (gone) => gone === session && end());
    session.on('Page.frameStartedNavigating', (begun) => {
      if (begun.frameId === tab.id) this.isMovedByUser = this.isByUser(begun);
    });
    session.on('Page.frameNavigated', ({ frame }) => {
      if (frame.id === tab.id && this.isMovedByUser) end();
    });
  }

  /** Call this for the tab and each of its frames: the user may use only one of them. */
  awaitUse(session: CDPSession): void {
    // The page may be busy for ever.
    awaitFirstUse(session, () => void this.end()).catch(() => {});
  }

  async end(): Promise<void> {
    const { browser, session, id } = this.tab;
    // Another task may have left it since.
    if (all.get(id) !== this) return;
    all.delete(id);
    this.onEnd();
    await session.detach().catch(() => {});
    const isNeeded = [...all.values()].some(({ tab }) => tab.browser === browser);
    if (!isNeeded) await browser.disconnect();
  }

  /** Whether the user has sent the tab elsewhere, or loads it again, by the browser's own buttons and fields. */
  private isByUser({ url, navigationType }: Protocol.Page.FrameStartedNavigatingEvent): boolean {
    const { wanted, hasFailed } = this.tab;
    if (wanted.has(withoutFragment(url)) || this.hasOwnPartner()) return false;
    // Pages can go back, too, and nobody is told.
    const isReload = navigationType === 'reload' || navigationType === 'reloadBypassingCache';
    return navigationType === 'differentDocument' || (isReload && !hasFailed);
  }
}

/** What the user does first in a page, unlike scripts. */
const FIRST_USES = ['pointerdown', 'keydown', 'drop'];
const TELL = 'tellFirstUse';

/** Calls `end` when the user begins to use the page. */
async function awaitFirstUse(session: CDPSession, end: () => void): Promise<void> {
  session.once('Runtime.bindingCalled', end);
  const source = `for (const use of ${JSON.stringify(FIRST_USES)}) {
    addEventListener(use, ({ type, isTrusted, ctrlKey, altKey, metaKey }) => {
      // Such keys are for the browser, for example to go to another tab.
      const isForBrowser = type === 'keydown' && (ctrlKey || altKey || metaKey);
      if (!isTrusted || isForBrowser) return;
      globalThis.${IN_USE} = true;
      ${TELL}('');
    }, { capture: true });
  }`;
  const place = { worldName: OWN_WORLD, runImmediately: true };
  await Promise.all([
    session.send('Runtime.enable'),
    session.send('Runtime.addBinding', { name: TELL, executionContextName: OWN_WORLD }),
    session.send('Page.addScriptToEvaluateOnNewDocument', { source, ...place }),
  ]);
}
