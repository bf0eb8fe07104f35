/*
 * Puts files into the folder of a Space, lets a scripted answer mention some of them, and follows
 * how the page shows them. The browser and the desktop window go through the same steps in
 * `lookAtFiles`, which gets the backend's address because each has its own. Files are also changed
 * and removed on disk while they are shown, so the preview has to follow without any click. The
 * steps build on one another: each starts from the file that the last one left open.
 */
import { mkdir, rm, utimes, writeFile } from 'node:fs/promises';
import { dirname, join } from 'node:path';
import type { Page } from '@playwright/test';
import { expect, test as inWindow } from './desktop-application.ts';
import { Session, scriptNextRun } from './session.ts';
import { test } from './web-application.ts';

/**
 * The first name tests the encoding of addresses: it has a space, letters beyond ASCII, and a
 * percent sign that starts no valid escape, so decoding it twice would fail. The report says
 * "Nothing ran" until its script replaces the text, and its colour comes from the style sheet, so
 * both can be told apart. The last file is no valid document.
 */
const FILES = {
  'notes/数据 50%.md': 'Look at [the report](../report/index.html). ![Tea](tea.svg)',
  'notes/tea.svg': '<svg xmlns="http://www.w3.org/2000/svg" width="20" height="9"/>',
  'report/index.html': `<!doctype html><link rel="stylesheet" href="style.css">
    <p>Nothing ran</p><script src="code.js" type="module"></script>`,
  'report/style.css': 'p { color: rgb(1, 2, 3) }',
  'report/code.js': "document.querySelector('p').textContent = 'The report ran'",
  'table.csv': 'tea,price\ngreen,7\n',
  'broken.docx': '\0',
};

/**
 * In seconds, as `utimes` expects, while `Date.now()` counts milliseconds. Browsers commonly reuse
 * a file without an expiry for a tenth of its age, which would be some 36 days here.
 */
const A_YEAR_AGO = Date.now() / 1000 - 365 * 24 * 3600;

test('a user looks at the files that the agents left', async ({ quelix, addresses }) => {
  await quelix.enter();
  await lookAtFiles(quelix.page, addresses.backend);
});

inWindow(
  'so they do in the desktop window',
  { tag: '@shared-window' },
  async ({ running: quelix }) => {
    await quelix.enterAfterOthers();
    await lookAtFiles(quelix.page, await quelix.backend(), true);
  },
);

async function lookAtFiles(page: Page, backend: string, isInWindow = false): Promise<void> {
  const session = new Session(page);
  await session.begin();
  const folder = await spaceFolder(page);
  for (const [name, text] of Object.entries(FILES)) {
    // With `recursive` it is no error that the folder exists, as it does for the second file in
    // `notes`.
    await mkdir(dirname(join(folder, name)), { recursive: true });
    await writeFile(join(folder, name), text);
    // Browsers would keep old files longer than new ones.
    await utimes(join(folder, name), A_YEAR_AGO, A_YEAR_AGO);
  }
  // The table is linked by its full path, whereas `index.html` is a bare name in code marks, which
  // the application has to find in `report` by itself.
  const table = `[the table](${join(folder, 'table.csv')})`;
  await scriptNextRun(backend, [
    { step: 'confirmed', data: { question: 'Compare teas' } },
    { step: 'end', data: { message: `It is in ${table} and in \`index.html\`.` } },
  ]);
  await session.say('Compare teas');
  await page.getByRole('link', { name: 'index.html' }).click();
  await expect(page.locator('iframe[title="index.html"]')).toBeVisible();
  await page.getByRole('link', { name: 'the table' }).click();
  await expect(page.getByRole('cell', { name: 'green' })).toBeVisible();

  await page
    .getByRole('button', { name: /^Files/ })
    .first()
    .click();
  const file = (name: string) => page.getByRole('treeitem', { name, exact: true });
  await file('notes').click();
  await file('数据 50%.md').click();
  const picture = page.getByRole('img', { name: 'Tea' });
  await expect(picture).toHaveCSS('width', '20px');
  // Nothing is clicked after this. The picture becomes 30 pixels wide only if the open preview
  // notices the new file.
  await writeFile(join(folder, 'notes/tea.svg'), FILES['notes/tea.svg'].replace('"20"', '"30"'));
  await expect(picture).toHaveCSS('width', '30px');
  await page.getByRole('link', { name: 'the report' }).click();
  // The report lies two frames deep. Its text shows that the script was loaded and its colour that
  // the style sheet was, both by relative addresses.
  const report = page.frameLocator('iframe[title="index.html"]').frameLocator('iframe');
  await expect(report.getByText('The report ran')).toHaveCSS('color', 'rgb(1, 2, 3)');
  // So that the keys scroll it. In the desktop window, only if it has loaded within 5 seconds.
  if (!isInWindow) {
    await expect.poll(() => report.locator('p').evaluate(() => document.hasFocus())).toBe(true);
  }
  // The changed report leaves the keyboard where it is, or the menu would close.
  await page.getByRole('button', { name: 'Account' }).click();
  await writeFile(join(folder, 'report/style.css'), 'p { color: rgb(0, 99, 0) }');
  // The frame in which it is looked for may go at that moment.
  await expect(async () => {
    // The short limit gives up an attempt on a frame that has gone, so that `toPass` can start
    // afresh with the new one.
    const text = report.getByText('The report ran');
    await expect(text).toHaveCSS('color', 'rgb(0, 99, 0)', { timeout: 2000 });
  }).toPass();
  await expect(page.getByRole('menu')).toBeVisible();
  await page.keyboard.press('Escape');
  await page.getByRole('button', { name: 'Source' }).click();
  // The text that the script would have replaced is visible again, since the source is shown and
  // not run.
  await expect(page.getByText('Nothing ran')).toBeVisible();
  await file('broken.docx').click();
  await expect(page.getByText('Preview not loaded')).toBeVisible();

  await file('table.csv').click();
  // The table must be seen before it is removed, so that the message below can be put down to the
  // removal.
  await expect(page.getByRole('cell', { name: 'green' })).toBeVisible();
  await rm(join(folder, 'table.csv'));
  await expect(page.getByText(/^File (does not exist|not found)$/)).toBeVisible();
  await expect(file('table.csv')).toBeHidden();
}

/** Where the agents of the Space work. */
async function spaceFolder(page: Page): Promise<string> {
  // Until the Space has a folder, each missing step, from the store to its `rootPath`, ends in an
  // empty string, so the poll goes on instead of failing. It takes the first Space in the store.
  const read = () =>
    page.evaluate(() => {
      const { state } = JSON.parse(localStorage.getItem('quelix-space-store') ?? '{}');
      const [space] = Object.values<{ rootPath: string | null }>(state?.spaces ?? {});
      return space?.rootPath ?? '';
    });
  await expect.poll(read).not.toBe('');
  // Polling checks a value but doesn't return it, hence the second reading.
  return read();
}
