/*
 * Runs the page tools in a real browser against a small local server, and checks the text that
 * they return to an agent. The server, the browser and `browsers` are shared by the tests, while
 * each test makes its own set of tools. A test goes on from step to step with refs that it picks
 * out of the text of an earlier step.
 */
import { createServer, type Server } from 'node:http';
import type { Browser } from 'puppeteer-core';
import { afterAll, beforeAll, expect, test } from 'vitest';
import type { ChatRunRequest } from '#api/backend.ts';
import { startBrowser } from '#host/platform/drawn-over-page/layer-in-browser.ts';
import { listenOnLoopback } from '#loopback/listen.ts';
import { freePort } from '../../../../tools/services.mjs';
import type { Run } from '../../runs/run.ts';
import { Permissions } from '../permissions.ts';
import { OutsideWords } from './outside-words.ts';
import { Browsers, pageTools } from './pages.ts';

/**
 * The keys are compared with the whole URL of a request, query included. Any other URL gets a page
 * with the word "undefined", not an error.
 */
const PAGES: Record<string, string> = {
  '/': `<title>Form</title><label>Name <input></label>
    <button onclick="window.open('/terms')">Terms</button>`,
  '/terms':
    '<title>Terms</title><p>All sales are final.</p><button onclick="window.close()">Agree</button>',
  '/long': `<title>Long</title>${'<p>A paragraph of some length</p>'.repeat(3000)}<button>Last</button>`,
};

let site: Server;
let address: string;
let browser: Browser;
let browsers: Browsers;

beforeAll(async () => {
  site = createServer(({ url = '' }, response) => {
    response.setHeader('Content-Type', 'text/html').end(`<!doctype html>${PAGES[url]}`);
  });
  address = `http://127.0.0.1:${await listenOnLoopback(site)}`;
  // The port is chosen first because the browser has to listen on the same one that `browsers` is
  // given.
  const port = await freePort();
  browser = await startBrowser([`--remote-debugging-port=${port}`]);
  browsers = new Browsers({} as ChatRunRequest, [{ port }]);
});
afterAll(async () => {
  // If the setup failed halfway, some of these are still unset, and the others must be closed all
  // the same.
  await browsers?.leave();
  await browser?.close();
  site?.close();
});

function openAgent() {
  const permissions = new Permissions({} as Run, { profile: 'full_access' });
  const words = new OutsideWords('');
  const tools = pageTools({ browsers, permissions, asker: { agent: 'agent' }, words });
  const how = { signal: new AbortController().signal, print() {}, wrote() {} };
  return async (name: string, input: object = {}) => String(await tools[name]?.use(input, how));
}
/**
 * Finds the ref in front of a name: `[a1] button "Terms"` gives "a1" for "Terms". Without a match
 * it is undefined.
 */
const refOf = (text: string, name: string) =>
  new RegExp(`\\[(\\w+)\\] \\w+ "${name}"`).exec(text)?.[1];

test('a page in a new tab is read, and what was filled in before is still there', async () => {
  const use = openAgent();
  const form = await use('open_page', { url: address });
  await use('type_text', { ref: refOf(form, 'Name'), text: 'Ann' });
  const terms = await use('click', { ref: refOf(await use('read_page'), 'Terms') });
  expect(terms).toMatch(/Title: Terms[\s\S]*Tab: 2 of 2[\s\S]*All sales are final/);
  expect(await use('read_page', { tab: 1 })).toContain('"Name" = "Ann"');

  // Reading tab 2 also makes it the tab in use, which is where `click` looks for the ref. "Agree"
  // then closes that tab, so the answer has to come from the form in tab 1.
  const again = await use('read_page', { tab: 2 });
  expect(await use('click', { ref: refOf(again, 'Agree') })).toContain('"Name" = "Ann"');
});

test('all of a long page can be read and used', async () => {
  const use = openAgent();
  expect(await use('open_page', { url: `${address}/long` })).toMatch(/Part 1 of 3\..*$/);
  const end = await use('read_page', { part: 3 });
  expect(await use('click', { ref: refOf(end, 'Last') })).toContain('Part 1 of 3');
  await expect(use('read_page', { part: 4 })).rejects.toThrow('only 3 parts');
});
