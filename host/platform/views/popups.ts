import type { CDPSession } from 'puppeteer-core';
import { catchOpenedPages } from '../windowless-browser.ts';

/**
 * Keeps the pages of a browser from opening windows, which nobody would see. A window that a page asks
 * for is stopped before it loads anything; what it would have shown is for the page's own view.
 */
export async function closePopups(
  control: CDPSession,
  findOpener: (targetId: string) => CDPSession | undefined,
): Promise<void> {
  await catchOpenedPages(control, (popup, { targetId, openerId = '' }) => {
    const opener = findOpener(openerId);
    if (opener) close(popup, opener, targetId).catch(() => {});
    else resume(popup).catch(() => {});
  });

  async function close(popup: CDPSession, opener: CDPSession, targetId: string): Promise<void> {
    // Neither answers before the page that asks goes on.
    popup.send('Fetch.enable', { patterns: [{ urlPattern: '*' }] }).catch(() => {});
    popup.send('Runtime.runIfWaitingForDebugger').catch(() => {});
    // Chromium ends when a window is closed while its opener still waits for it.
    await opener.send('Runtime.evaluate', { expression: '0' });
    await control.send('Target.closeTarget', { targetId });
  }
}

async function resume(page: CDPSession): Promise<void> {
  await page.send('Runtime.runIfWaitingForDebugger');
  await page.detach();
}
