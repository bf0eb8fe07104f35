import { readFile } from 'node:fs/promises';
import { launch } from 'puppeteer-core';

// The least that a start can be: the host's browser with the host's switches and nothing to show.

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
// Its first document may still take the place of an empty one.
await page?.waitForFunction(
  () =>
    new Promise((painted) =>
      requestAnimationFrame(() => requestAnimationFrame(() => painted(true))),
    ),
);
console.log('painted');
