import type { CDPSession } from 'puppeteer-core';
import { isPageAddress } from './page-address.ts';

interface NavigationOptions {
  mainFrameId: string;
  /** Loads the page again after another document has taken its place. */
  load(): void;
  /** Whether the window may close without asking the page. */
  isClosing(): boolean;
  onCloseRequested(): void;
  onLoadFailed(): void;
}

/**
 * Keeps the application's page in the window. The page's `beforeunload` handler objects both when the
 * window closes, which the user then has to confirm, and when another document loads.
 */
export function guardNavigation(session: CDPSession, options: NavigationOptions): void {
  const { mainFrameId } = options;
  // Only loading another document is announced before the page objects: by
  // `frameRequestedNavigation` when the page started it (`frameStartedNavigating` then follows the
  // objection), by `frameStartedNavigating` alone when a frame, a key or the host did.
  let navigation: 'by-page' | 'allowed' | 'by-others' | null = null;
  session.on('Page.frameRequestedNavigation', ({ frameId, disposition }) => {
    // Downloads and new windows leave the page as it is.
    if (frameId === mainFrameId && disposition === 'currentTab') navigation = 'by-page';
  });
  session.on('Page.frameStartedNavigating', ({ frameId, navigationType }) => {
    if (frameId !== mainFrameId || /sameDocument$/i.test(navigationType)) return;
    navigation = navigation === 'by-page' || navigation === 'allowed' ? null : 'by-others';
  });
  session.on('Page.frameNavigated', ({ frame }) => {
    if (frame.parentId) return;
    navigation = null;
    if (frame.unreachableUrl) options.onLoadFailed();
    // However another document got here, the window belongs to the page.
    else if (!isPageAddress(frame.url) && !frame.url.startsWith('data:')) options.load();
  });
  session.on('Page.javascriptDialogOpening', async ({ type }) => {
    if (type !== 'beforeunload') return;
    const accept = options.isClosing() || navigation === 'by-page' || navigation === 'by-others';
    navigation = navigation === 'by-page' ? 'allowed' : null;
    await session.send('Page.handleJavaScriptDialog', { accept }).catch(() => {});
    if (accept) return;
    // Until the page knows that it stays, Chromium doesn't let it navigate, and so the host couldn't
    // close the window.
    await session.send('Runtime.evaluate', { expression: '0' }).catch(() => {});
    options.onCloseRequested();
  });
}
