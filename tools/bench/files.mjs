/*
 * Measures in a real page how fast a large folder is listed and how soon the start of a huge log
 * shows, after the review benchmark has run. A short message is sent first, so that the app
 * creates a space, whose folder is then filled on disk. Each time runs from a click until the
 * expected text appears in the main area.
 */
import { mkdir, open, truncate, writeFile } from 'node:fs/promises';
import { join } from 'node:path';
import { measureReview } from './files/review.mjs';
import { asWebUser } from './web/web-user.mjs';

const FILES = 20_000;
const LOG_BYTES = 2 * 1024 ** 3;

/**
 * How long it takes to open a large folder, the start of a huge file, and a large review.
 * @param {import('../bench.mjs').Bench} bench
 */
export async function measure(bench) {
  const { env, figure, median } = bench;
  await measureReview(bench);
  await asWebUser(env, async ({ page }) => {
    await page.locator('::-p-aria([name="New"][role="button"])').click();
    await page.locator('[role=textbox][contenteditable=true]').click();
    await page.keyboard.type('Run `true`');
    await page.keyboard.press('Enter');
    // The folder's path is taken from the app's stored state, so this waits until a space with a
    // rootPath is in it.
    const folder = await page.waitForFunction(() => {
      const { state } = JSON.parse(localStorage.getItem('quelix-space-store') ?? '{}');
      return Object.values(state?.spaces ?? {})[0]?.rootPath;
    });
    await fill(String(await folder.jsonValue()));

    const files = '::-p-aria([name="Files Local"][role="button"])';
    const workspace = '::-p-aria([name="Workspace"][role="button"])';
    const timeTo = async (/** @type {string} */ click, /** @type {string} */ text) => {
      // Waits for the target before the clock starts, so that its own appearance isn't counted.
      await page.locator(click).wait();
      const startedAt = performance.now();
      await page.locator(click).click();
      await page.waitForFunction(
        (wanted) => document.querySelector('main')?.textContent.includes(wanted),
        { polling: 'raf' },
        text,
      );
      return performance.now() - startedAt;
    };
    const listing = await median(5, async () => {
      // Leaves the file list first, since text that is still there would end the wait at once.
      await page.locator(workspace).click();
      return (await timeTo(files, 'huge.log')) / 1000;
    });
    figure({ name: `folder of ${FILES} files`, value: listing, unit: 's', atMost: 2 });

    const row = (/** @type {string} */ name) => `::-p-aria([name="${name}"][role="treeitem"])`;
    // The first text file loads the editor.
    await timeTo(row('first.txt'), 'Beginning');
    const log = await median(5, async () => {
      // Shows the small file again before each measurement, so that the log's text is gone and has
      // to be loaded anew.
      await timeTo(row('first.txt'), 'Beginning');
      return timeTo(row('huge.log'), 'Nothing');
    });
    figure({ name: 'first screen of a 2 GB log', value: log, unit: 'ms', atMost: 500 });
  });
}

/** @param {string} folder */
async function fill(folder) {
  // The many files lie in a folder of their own, next to the two that are opened.
  const many = join(folder, 'many');
  await mkdir(many);
  for (let number = 0; number < FILES; number++) await writeFile(join(many, `${number}.txt`), '');
  await writeFile(join(folder, 'first.txt'), 'Beginning');
  const log = join(folder, 'huge.log');
  const file = await open(log, 'w');
  // Only about 2 MB of text is written, 50,000 lines of 42 bytes. The truncate below extends the
  // file to its full size with zero bytes, which is much faster than writing 2 GB.
  await file.writeFile('2026-01-02 03:04:05 INFO Nothing happened\n'.repeat(50_000));
  await file.close();
  await truncate(log, LOG_BYTES);
}
