/*
 * Tells the backend, through a binding in a script world apart from the page's own, that somebody
 * has begun to use a page by pointer, key or drop.
 */
import type { CDPSession } from 'puppeteer-core';
import { IN_USE, OWN_WORLD } from './limits-in-page.ts';

/** What the user does first in a page, unlike scripts. */
const FIRST_USES = ['pointerdown', 'keydown', 'drop'];
const TELL = 'tellFirstUse';

/** Calls `end` when the user begins to use the page. */
export async function awaitFirstUse(session: CDPSession, end: () => void): Promise<void> {
  // Listening starts before the binding exists, so that the first call is not missed.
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
  // `runImmediately` covers the document that is already open, not just later ones.
  const place = { worldName: OWN_WORLD, runImmediately: true };
  await Promise.all([
    session.send('Runtime.enable'),
    session.send('Runtime.addBinding', { name: TELL, executionContextName: OWN_WORLD }),
    session.send('Page.addScriptToEvaluateOnNewDocument', { source, ...place }),
  ]);
}
