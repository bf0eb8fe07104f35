import type { CDPSession } from 'puppeteer-core';
import { relaunch } from './shell-actions.ts';

interface Window {
  /** The full path of its browser. */
  browser: string;
  onOutsideAddress(address: string): void;
}

/**
 * macOS gives links from other programs, and clicks on the browser's icon, to whichever process of the
 * browser runs. Returns what closes such a page and opens its address where the user expects it. Does
 * nothing with pages that another page has opened.
 */
export function createSendOn(control: CDPSession, window: Window) {
  const sent = new Set<string>();
  return async (targetId: string, address: string): Promise<void> => {
    const { targetInfo } = await control.send('Target.getTargetInfo', { targetId });
    if (targetInfo.type !== 'page' || targetInfo.openerId || sent.has(targetId)) return;
    sent.add(targetId);
    // A new tab loads its content from another address.
    await openElsewhere(targetInfo.url || address, window);
    await control.send('Target.closeTarget', { targetId });
  };
}

async function openElsewhere(address: string, window: Window): Promise<void> {
  const isLink = /^(https?|file):/.test(address);
  if (process.platform !== 'darwin') {
    if (isLink) window.onOutsideAddress(address);
    return;
  }
  const isNewTab = /^(chrome|edge):\/\/new-?tab/.test(address);
  // The system would bring the address back. Without our profile, the browser opens its user's.
  if (isLink || isNewTab) await relaunch([window.browser, ...(isLink ? [address] : [])]);
}
