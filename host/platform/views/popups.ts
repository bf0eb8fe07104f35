import type { CDPSession } from 'puppeteer-core';
import { catchOpenedPages } from '../windowless-browser.ts';

/**
 * Keeps a browser's pages from opening windows, which nobody would see. A new window is stopped
 * before it loads anything; its address is meant for the view that opened it.
 */
export async function closePopups(
  control: CDPSession,
  browser: string,
  findOpener: (targetId: string) => CDPSession | undefined,
): Promise<void> {
  await catchOpenedPages(control, browser, (popup, { targetId, openerId = '' }) => {
    const opener = findOpener(openerId);
    if (opener) close(popup, opener, targetId).catch(() => {});
    else resume(popup).catch(() => {});
  });

  async function close(popup: CDPSession, opener: CDPSession, targetId: string): Promise<void> {
    // A request that only waits may still be sent when the window closes.
    popup.on('Fetch.requestPaused', ({ requestId }) => {
      popup.send('Fetch.failRequest', { requestId, errorReason: 'Aborted' }).catch(() => {});
    });
    // Neither command is answered until the opener resumes.
    popup.send('Fetch.enable', { patterns: [{ urlPattern: '*' }] }).catch(() => {});
    popup.send('Runtime.runIfWaitingForDebugger').catch(() => {});
    // Chromium crashes when a window is closed while its opener still waits for it.
    await opener.send('Runtime.evaluate', { expression: '0' });
    await control.send('Target.closeTarget', { targetId });
  }
}

async function resume(page: CDPSession): Promise<void> {
  await page.send('Runtime.runIfWaitingForDebugger');
  await page.detach();
}
