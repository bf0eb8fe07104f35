/*
 * Closes a page that objects, in a real browser, and checks that the host can navigate it from
 * within `onCloseRequested`. The promise `left` settles with that navigation, so a refusal fails
 * the test.
 */
import { mkdtemp, rm } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import type { Browser } from 'puppeteer-core';
import { afterEach, expect, test } from 'vitest';
import { guardNavigation } from './page-navigation.ts';
import { launchForTest } from './testing.ts';

const OBJECTING = `data:text/html,<script>
  addEventListener('beforeunload', (event) => event.preventDefault());
</script>`;

let profile: string;
let browser: Browser;
afterEach(async () => {
  await browser?.close();
  await rm(profile, { recursive: true, force: true, maxRetries: 10 });
});

test('a page that objected to being closed can be left at once', async () => {
  profile = await mkdtemp(join(tmpdir(), 'quelix-navigation-'));
  browser = await launchForTest(profile);
  const [page] = await browser.pages();
  if (!page) throw new Error('There is no page');
  await page.goto(OBJECTING);
  const session = await page.createCDPSession();
  // The id of a page's target is also that of its main frame.
  const { targetInfo } = await session.send('Target.getTargetInfo');
  await session.send('Page.enable');
  // Chromium asks no page that the user hasn't touched.
  await session.send('Runtime.evaluate', { expression: '0', userGesture: true });

  const left = new Promise((resolve, reject) => {
    let isClosing = false;
    guardNavigation(session, {
      mainFrameId: targetInfo.targetId,
      load() {},
      isClosing: () => isClosing,
      onCloseRequested() {
        // From now on the guard accepts a `beforeunload` dialog, so a second objection can't hold
        // the page.
        isClosing = true;
        session.send('Page.navigate', { url: 'data:text/html,left' }).then(resolve, reject);
      },
      onLoadFailed() {},
    });
  });
  // Not awaited, since the page objects and what matters is the navigation that follows.
  void session.send('Page.close').catch(() => {});
  await left;
  // The navigation may be answered before puppeteer has noted the new address, so this polls.
  await expect.poll(() => page.url()).toBe('data:text/html,left');
});
