import { readFile } from 'node:fs/promises';
import { launch } from 'puppeteer-core';

// The fastest possible start: the host's browser with the host's switches and an empty page.

const [browserPath = '', switchesFile = '', profileFolder] = process.argv.slice(2);
const switches = (await readFile(switchesFile, 'utf8')).split('\0');

const browser = await launch({
  executablePath: browserPath,
  ignoreDefaultArgs: true,
  args: [
    ...switches.filter((text) => /^--(?!app=|user-data-dir=)/.test(text)),
    '--app=data:text/html,<title>Empty</title>',
    `--user-data-dir=${profileFolder}`,
  ],
  pipe: true,
  defaultViewport: null,
});
process.on('SIGTERM', () => browser.close());

const [page] = await browser.pages();
// The window's first document may still be about to replace an empty one.
await page?.waitForFunction(
  () =>
    new Promise((painted) =>
      requestAnimationFrame(() => requestAnimationFrame(() => painted(true))),
    ),
);
console.log('painted');
