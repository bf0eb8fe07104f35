import type { CDPSession, Protocol } from 'puppeteer-core';
import { ignoreGone } from './ignore-gone.ts';
import { relaunch } from './shell-actions.ts';

interface Owner {
  /** The full path of the browser. */
  browser: string;
  /** Not needed on macOS. */
  onOutsideAddress?(address: string): void;
}

/**
 * macOS gives links from other programs, and clicks on the browser's icon, to whichever process of the
 * browser runs. Returns what closes such a page and opens its address where the user expects it. Does
 * nothing with pages that another page has opened.
 */
export function createSendOn(control: CDPSession, owner: Owner) {
  const sent = new Set<string>();
  return async (targetId: string, address: string): Promise<void> => {
    const { targetInfo } = await control.send('Target.getTargetInfo', { targetId });
    if (targetInfo.type !== 'page' || targetInfo.openerId || sent.has(targetId)) return;
    sent.add(targetId);
    // A new tab loads its content from another address.
    await openElsewhere(targetInfo.url || address, owner);
    await control.send('Target.closeTarget', { targetId });
  };
}

async function openElsewhere(address: string, owner: Owner): Promise<void> {
  const isLink = /^(https?|file):/.test(address);
  if (process.platform !== 'darwin') {
    if (isLink) owner.onOutsideAddress?.(address);
    return;
  }
  const isNewTab = /^(chrome|edge):\/\/new-?tab/.test(address);
  // The system would bring the address back. Without our profile, the browser opens its user's.
  if (isLink || isNewTab) await relaunch([owner.browser, ...(isLink ? [address] : [])]);
}

/** How many pages the host and its agents are opening, by the browser's own session. */
const opening = new WeakMap<CDPSession, number>();
/** The browser may tell of a page a little later than of its opening. */
const TELLING_MS = 1000;
const LOADING_LIMIT_MS = 5000;

/** Call this when the host or an agent asks for a page, and what it returns when it is there. */
export function noteOpening(control: CDPSession): () => void {
  const change = (by: number) => opening.set(control, (opening.get(control) ?? 0) + by);
  change(1);
  return () => void setTimeout(change, TELLING_MS, -1).unref();
}

/**
 * Does the same for browsers without a window, where nobody would see the page. Returns false if the
 * page, which is still paused, doesn't come from outside.
 */
export function sendOnPaused(
  control: CDPSession,
  page: CDPSession,
  { targetId, openerId }: Protocol.Target.TargetInfo,
  browser: string,
): boolean {
  if (process.platform !== 'darwin' || openerId || opening.get(control)) return false;
  const sendOn = createSendOn(control, { browser });
  const send = (address: string) => ignoreGone(sendOn(targetId, address));
  // A link that signs the user in may work only once, so the page must not load.
  page.on('Fetch.requestPaused', ({ request }) => send(request.url));
  ignoreGone(page.send('Fetch.enable', { patterns: [{ urlPattern: '*' }] }));
  ignoreGone(page.send('Runtime.runIfWaitingForDebugger'));
  // A new tab may load nothing.
  setTimeout(send, LOADING_LIMIT_MS, '').unref();
  return true;
}
