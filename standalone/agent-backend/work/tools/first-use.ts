import type { Browser, CDPSession } from 'puppeteer-core';
import { idOf } from './browsers.ts';

/** What the user does first in a page, unlike scripts. */
const FIRST_USES = ['pointerdown', 'keydown'];
/** Pages can't call this, because it has a world of its own. */
const TELL = 'tellFirstUse';

/** Calls `end` when the user begins to use the tab, and when it is closed. */
export async function awaitFirstUse(
  { browser, session, id }: { browser: Browser; session: CDPSession; id: string },
  end: () => void,
): Promise<void> {
  browser.on('targetdestroyed', (closed) => idOf(closed) === id && end());
  browser.once('disconnected', end);
  session.once('Runtime.bindingCalled', end);
  const source = `for (const use of ${JSON.stringify(FIRST_USES)}) {
    addEventListener(use, ({ isTrusted }) => isTrusted && ${TELL}(''), { capture: true });
  }`;
  const place = { worldName: TELL, runImmediately: true };
  await Promise.all([
    session.send('Runtime.enable'),
    session.send('Runtime.addBinding', { name: TELL, executionContextName: TELL }),
    session.send('Page.addScriptToEvaluateOnNewDocument', { source, ...place }),
  ]);
}
