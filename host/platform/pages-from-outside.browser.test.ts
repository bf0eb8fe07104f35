/*
 * Starts a windowless browser, catches its pages as the host does, and checks that a page created
 * behind the host's back is closed while its link goes to another program, here a shell script
 * that writes down its arguments.
 */
import { mkdtemp, readFile, rm, writeFile } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { setTimeout as sleep } from 'node:timers/promises';
import { expect, test, vi } from 'vitest';
import { findBrowser } from './find-browser.ts';
import { catchOpenedPages, openPage, startWindowless } from './windowless-browser.ts';

test.skipIf(process.platform === 'win32')(
  "a page that nobody here asked for opens in the user's own browser instead",
  async () => {
    const folder = await mkdtemp(join(tmpdir(), 'quelix-outside-'));
    const started = join(folder, 'started');
    const own = join(folder, 'own-browser');
    await writeFile(own, `#!/bin/sh\necho "$*" >> '${started}'\n`, { mode: 0o755 });
    const profileFolder = join(folder, 'profile');
    const { browser, end } = await startWindowless({ browser: findBrowser(), profileFolder });
    // Only on macOS are such pages sent on. Faked after the start, so that finding and starting
    // the browser still see the real platform.
    vi.spyOn(process, 'platform', 'get').mockReturnValue('darwin');
    try {
      const control = await browser.target().createCDPSession();
      // It has no pages to begin with, and the first one keeps it running.
      await catchOpenedPages(control, own, (page) => {
        void page.send('Runtime.runIfWaitingForDebugger');
      });
      const { session } = await openPage(control, 'about:blank');
      const { result } = await session.send('Runtime.evaluate', { expression: '1' });
      expect(result.value).toBe(1);
      // For a moment, other pages may still be those that were asked for.
      await sleep(1500);
      const link = 'https://example.test/sign-in?once';
      // Sent directly instead of through `openPage`, and without an opener, so the page counts as
      // coming from outside.
      await control.send('Target.createTarget', { url: link });
      // The exact text also proves that the link was opened only once.
      await vi.waitFor(async () => expect(await readFile(started, 'utf8')).toBe(`${link}\n`));
      // The page is closed after its link was handed on; the one from `openPage` must remain.
      await vi.waitFor(async () => {
        const { targetInfos } = await control.send('Target.getTargets');
        expect(targetInfos.filter(({ type }) => type === 'page')).toHaveLength(1);
      });
    } finally {
      vi.restoreAllMocks();
      await end();
      await rm(folder, { recursive: true, maxRetries: 5 });
    }
  },
);
