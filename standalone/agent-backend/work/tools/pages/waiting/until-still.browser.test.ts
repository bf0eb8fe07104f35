/*
 * Checks in a real browser that the agent's tools read what a page shows only some time after an
 * action. A local server builds one page for each entry of `REACTIONS`, and these pages fetch
 * their late parts from the same server. Each page says "Loading" before it goes on, so a tool
 * that reads too early doesn't find "Found". The browser, the server and the folder are shared by
 * all tests, while each test opens its own page agent.
 */
import { mkdtemp, rm } from 'node:fs/promises';
import { createServer, type Server } from 'node:http';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { setTimeout as sleep } from 'node:timers/promises';
import type { Browser } from 'puppeteer-core';
import { afterAll, beforeAll, expect, test } from 'vitest';
import { WebSocketServer } from 'ws';
import type { ChatRunRequest } from '#api/backend.ts';
import { startBrowser } from '#host/platform/drawn-over-page/layer-in-browser.ts';
import { listenOnLoopback } from '#loopback/listen.ts';
import { freePort } from '../../../../../../tools/services.mjs';
import { Browsers } from '../../browsers/browsers.ts';
import { openPageAgent, refsOf } from '../testing/page-agent.ts';

/**
 * How pages go on after they have said "Loading". `tell` says something else instead, and `load` fetches it in so many
 * milliseconds.
 */
const REACTIONS = {
  'at once': 'tell("Found")',
  'when the user pauses': `clearTimeout(self.typing);
    self.typing = setTimeout(async () => tell(await load(150)), 300)`,
  'by timers that its scripts have kept': 'later(() => tell("Found"), 300)',
  'by WebSocket': 'new WebSocket("/socket").onmessage = ({ data }) => tell(data)',
  'by a worker': `const work = "onmessage = () => setTimeout(postMessage, 150, 'Found')";
    const worker = new Worker(URL.createObjectURL(new Blob([work])));
    worker.onmessage = ({ data }) => tell(data); worker.postMessage("")`,
  'after a chain of requests': `for (let i = 0; i < 4; i++) await load(150 + i);
    tell(await load(150))`,
  'in an answer of several parts': 'tell(await load("parts"))',
  'in a frame': 'told.innerHTML = "<iframe src=/frame></iframe>"',
  'in a shadow tree': 'setTimeout(() => { host.shadowRoot.innerHTML = "Found" }, 300)',
  'after a transition': `told.getBoundingClientRect(); told.style = "transition: opacity .4s; opacity: .5";
    told.ontransitionend = () => tell("Found")`,
  'after a transition in a shadow tree': `const [one] = host.shadowRoot.children; one.getBoundingClientRect();
    one.style = "transition: opacity .4s; opacity: .5";
    one.ontransitionend = () => { one.textContent = "Found" }`,
  'when something comes into view': `new IntersectionObserver(async ([{ isIntersecting }]) => {
    if (isIntersecting) tell(await load(200)); }).observe(told)`,
  'in an idle moment': 'requestIdleCallback(async () => tell(await load(200)))',
  'after some frames': `let left = 20;
    const step = () => left-- ? requestAnimationFrame(step) : tell("Found"); step()`,
  'while it asks for news': 'setInterval(() => load(1), 250); tell(await load(300))',
  'while it asks for numbered news':
    'self.news ??= setInterval(() => load(900, "news " + Date.now()), 300); tell(await load(900, "tea"))',
  'on another page': 'location = "/found"',
  'in another tab': 'open("/found")',
};
/**
 * `GO_ON` is replaced by the code of one reaction, which can therefore use `tell`, `load` and
 * `later`. With anything after a question mark in the address, the page reacts as soon as it
 * opens, without a click or a key.
 */
const PAGE = `<!doctype html><title>Search</title><label>Word <input oninput="react()"></label>
  <button onclick="react()">Search</button><p id=told></p><div id=host></div><script>
    const later = setTimeout;
    const tell = (text) => { told.textContent = text; };
    const load = async (how, body) => (await fetch('/load/' + how, body && { method: 'POST', body })).text();
    host.attachShadow({ mode: 'open' }).innerHTML = '<i>Shadow</i>';
    async function react() {
      tell('Loading');
      GO_ON;
    }
    if (location.search) react();
  </script>`;

let site: Server;
let address: string;
let browser: Browser;
let browsers: Browsers;
let folder: string;

beforeAll(async () => {
  folder = await mkdtemp(join(tmpdir(), 'quelix-reactions-'));
  site = createServer(async ({ url = '' }, response) => {
    response.setHeader('Content-Type', 'text/html');
    // "/load/150" gives the name "load" and 150 as `how`. "/at once?now" gives the name of a
    // reaction, which is answered with its page before `how` matters.
    const [, name = '', how = ''] = decodeURIComponent(url).split(/[/?]/);
    const goOn = REACTIONS[name as keyof typeof REACTIONS];
    if (goOn) return response.end(PAGE.replace('GO_ON', goOn));
    // Sends the first half at once and the second 400 ms later, as "parts" is no number, so the
    // answer has begun long before its text is complete.
    if (how === 'parts') response.write('Fou');
    if (how || name === 'frame') await sleep(Number(how) || 400);
    response.end(how === 'parts' ? 'nd' : 'Found');
  });
  // Shares the port with the pages, so that "/socket" reaches it from any of them.
  new WebSocketServer({ server: site }).on('connection', (socket) => {
    setTimeout(() => socket.send('Found'), 250);
  });
  address = `http://127.0.0.1:${await listenOnLoopback(site)}`;
  const port = await freePort();
  browser = await startBrowser([`--remote-debugging-port=${port}`]);
  browsers = new Browsers({} as ChatRunRequest, [{ port }]);
});
afterAll(async () => {
  // If the setup fails halfway, some of these were never assigned.
  await browsers?.leave();
  await browser?.close();
  site?.close();
  await rm(folder, { recursive: true, force: true });
});

// Tries each reaction after a click, after typing and right after opening.
test.each(Object.keys(REACTIONS))('what a page finds %s is read', async (name) => {
  const use = openPageAgent({ browsers, folder });
  const url = `${address}/${name}`;
  const page = await use('open_page', { url });
  const [button] = refsOf(page, 'Search');
  expect(await use('click', { ref: button })).toContain('Found');
  // These two show "Found" outside the page with the field, so only the click is tried.
  if (name.startsWith('on another') || name.startsWith('in another')) return;

  // Opens the page afresh, since the "Found" from the click would otherwise still be there.
  const [field] = refsOf(await use('open_page', { url }), 'Word');
  expect(await use('type_text', { ref: field, text: 'tea' })).toContain('Found');
  expect(await use('open_page', { url: `${url}?now` })).toContain('Found');
});

// The page starts asking when it opens, every 250 or 300 ms, so it has asked more than three times
// before the click. The numbered news differ in their digits only, and each takes 900 ms to
// answer, so some are open at any moment.
test('pages that ask for news all the time are not waited for each time', async () => {
  const use = openPageAgent({ browsers, folder });
  for (const news of ['news', 'numbered news']) {
    const page = await use('open_page', { url: `${address}/while it asks for ${news}?now` });
    // As long as the model thinks.
    await sleep(2000);
    const startedAt = performance.now();
    expect(await use('click', { ref: refsOf(page, 'Search')[0] })).toContain('Found');
    // `untilQuiet` gives up after 5000 ms by default, so a click held up by the news until then
    // would fail here.
    expect(performance.now() - startedAt).toBeLessThan(5000);
  }
});
