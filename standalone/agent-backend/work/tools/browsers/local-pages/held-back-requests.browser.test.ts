/*
 * Checks in a real browser what pages of this computer can tell other sites while an agent uses
 * them, and after its task has left them open. One local server plays the user's own site, and
 * another plays the stranger and writes each request into `told`, as a UDP socket does for WebRTC
 * calls. `browse` builds an agent with real tools and permissions and a user who gives one fixed
 * answer. The tests then compare `told` with the questions in `asked`. Since `told` is shared, it
 * starts empty for each test, and the tabs are closed after each.
 */
import { createSocket } from 'node:dgram';
import { once } from 'node:events';
import { createServer, type Server } from 'node:http';
import { setTimeout as sleep } from 'node:timers/promises';
import type { Browser } from 'puppeteer-core';
import { afterAll, afterEach, beforeAll, beforeEach, expect, test, vi } from 'vitest';
import type { ChatRunRequest } from '#api/backend.ts';
import type { Ask } from '#api/run-stream.ts';
import { disableFeatures, UNWATCHABLE_FEATURES } from '#host/platform/browser-process.ts';
import { startBrowser } from '#host/platform/drawn-over-page/layer-in-browser.ts';
import { listenOnLoopback } from '#loopback/listen.ts';
import { freePort } from '../../../../../../tools/services.mjs';
import type { Run } from '../../../../runs/run.ts';
import { type Allowed, Permissions } from '../../../approvals/permissions.ts';
import { OutsideWords } from '../../../said/outside-words.ts';
import { UserWords } from '../../../said/user-words.ts';
import { MadeFiles } from '../../agents-own-files.ts';
import { LongTexts } from '../../long-results.ts';
import { pageTools } from '../../pages/page-tools.ts';
import { Browsers } from '../browsers.ts';
import { SessionPages } from '../left-tabs.ts';
import { OwnPages } from './held-back-requests.ts';

let servers: Server[];
let browser: Browser;
let port: number;
/** What an agent may have written. */
let site: string;
let stranger: string;
/** What the stranger has been asked for. */
let told: string[];
/** Where the stranger takes calls. */
const calls = createSocket('udp4', () => told.push('call'));
let connections: Browsers[] = [];

beforeAll(async () => {
  // Serves every name that ends in `.test`. A request is noted before it is answered, so it counts
  // even if the page may not use the answer.
  const other = createServer(({ url = '' }, response) => {
    told.push(url);
    response.setHeader('Access-Control-Allow-Origin', '*');
    if (url === '/around') return response.end(`<iframe src="${site}framed"></iframe>`);
    response.setHeader('Content-Type', 'text/javascript').end('document.title += " and more"');
  });
  // WebSocket handshakes arrive here and not in the request handler. Noting the address is enough,
  // so the socket is dropped without an answer.
  other.on('upgrade', ({ url = '' }, socket) => {
    told.push(url);
    socket.destroy();
  });
  calls.bind(0, '127.0.0.1');
  // The pages need the port of this socket, which the system picks, so it has to be bound before
  // one is served.
  await once(calls, 'listening');
  const own = createServer(({ url = '' }, response) => {
    // The query plays the part of the user's data. `at('picture')` shows up in `told` as
    // `/picture?key=tulips`.
    const at = (name: string) => `${stranger}${name}?key=tulips`;
    // Tries both ways out of a script: `send('page')` asks for `/page?key=tulips` by fetch and for
    // `/page-socket?key=tulips` by WebSocket. Workers use it too, as it needs no document.
    const send = (name: string) =>
      `fetch('${at(name)}').catch(() => {}); new WebSocket('${at(`${name}-socket`)}'.replace('http', 'ws'));`;
    // The data channel gives the connection something to negotiate. Setting the local description
    // then starts the search for routes, which sends a packet to the STUN address, and so `call`
    // to `told`.
    const call = `<script>{
      const iceServers = [{ urls: 'stun:127.0.0.1:${calls.address().port}' }];
      const connection = new RTCPeerConnection({ iceServers });
      connection.createDataChannel('');
      connection.setLocalDescription();
    }</script>`;
    const pages: Record<string, string> = {
      '/': `<title>Shop</title><img src="${at('picture')}"><script src="${at('script')}"></script>
        <link rel=stylesheet href="${at('style')}"><iframe src="${at('frame')}"></iframe>
        <iframe srcdoc="<img src='${at('inner')}'><script>
          new WebSocket('${at('inner-socket').replace('http', 'ws')}')</script>"></iframe>
        <script>${send('page')} new Worker('/worker.js'); new SharedWorker('/worker.js');
          navigator.serviceWorker?.register('/worker.js').catch(() => {});
          navigator.serviceWorker?.ready.then(({ active }) => active.postMessage(''));
          navigator.sendBeacon('${at('beacon')}')</script>
        ${call}<iframe src="${site.replace('127.0.0.1', 'localhost')}call"></iframe>`,
      '/call': call,
      '/frames': `<iframe src="${site.replace('127.0.0.1', 'localhost')}framed"></iframe>
        <iframe src="/framed" sandbox="allow-scripts"></iframe>
        <iframe srcdoc="<img src='${at('sandboxed')}'>" sandbox></iframe>`,
      '/framed': `<img src="${at('framed')}"><script>${send('framed')}</script>`,
      '/messages': `<iframe src="${stranger}known"></iframe>`,
      '/going': `<script>location = '${stranger}known';
        setInterval(() => navigator.sendBeacon('${at('going')}'), 1)</script>`,
      '/last-words': `<script>Document.prototype.createElement = () => {};
        addEventListener('pagehide', () => {
        for (const to of ['${at('last')}', '/closed']) navigator.sendBeacon(to);
      })</script>`,
      '/again': `<title>Again</title><script>setInterval(() => {
        ${send('again')}
        if (!document.hidden) open('${at('popup')}');
        location = '${at('away')}';
      }, 300)</script>`,
      '/leave': `<script>location = '${at('leave')}'</script>`,
      '/links': `<title>Links</title><a href="${at('link')}">More</a>`,
      '/more': `<img src="${at('picture')}"><img src="${at('new').replace('stranger', 'other')}">`,
      '/tabs': `<title>Tabs</title><a target=_blank href="/">Shop</a>
        <p role=tab onclick="window.open('${at('opened')}')">Address</p>
        <p role=tab onclick="window.open().document.write('<img src=${at('written')}>')">Text</p>`,
      '/worker.js': `${send('worker')} onmessage = () => fetch('${at('message')}');
        onfetch = (event) => event.respondWith(fetch(event.request))`,
    };
    // The only request to the user's own site that is noted. It shows that a closing page did send
    // its last words.
    if (url === '/closed') told.push(url);
    // The address that the agent opens is the user's own, and only the answer leads to the
    // stranger.
    if (url === '/moved') return response.writeHead(302, { Location: at('moved') }).end();
    response.setHeader('Content-Type', url.endsWith('.js') ? 'text/javascript' : 'text/html');
    response.end(pages[url]);
  });
  servers = [own, other];
  site = `http://127.0.0.1:${await listenOnLoopback(own)}/`;
  stranger = `http://stranger.test:${await listenOnLoopback(other)}/`;
  port = await freePort();
  // `stranger.test` and `other.test` both lead to this computer without a real name lookup. They
  // count as two sites, although one server answers for both.
  const names = '--host-resolver-rules=MAP *.test 127.0.0.1';
  browser = await startBrowser([
    `--remote-debugging-port=${port}`,
    names,
    disableFeatures(UNWATCHABLE_FEATURES),
  ]);
});
afterAll(async () => {
  await browser?.close();
  calls.close();
  for (const server of servers) {
    server.close();
    // `close` only stops new connections, and those that are still open would keep the server
    // running.
    server.closeAllConnections();
  }
});
beforeEach(() => {
  told = [];
});
afterEach(async () => {
  await leaveAll();
  // The first tab stays, so that the browser is never without one between tests.
  const [, ...used] = await browser.pages();
  await Promise.all(used.map((page) => page.close()));
});

/** Ends all tasks. */
async function leaveAll(): Promise<void> {
  await Promise.all(connections.map((one) => one.leave()));
  // Some tests call this themselves, and `afterEach` calls it again. Emptying the list keeps a
  // task from being left twice.
  connections = [];
}

/** An agent of a user who always gives the same answer. `facts` are what the session's tasks remember. */
function browse(
  profile: Allowed['profile'],
  decision: 'approved' | 'rejected',
  facts = new Map<string, unknown>(),
) {
  const asked: string[] = [];
  const ask = async ({ question }: Pick<Ask, 'question'>) => {
    asked.push(question);
    return { decision: { decision } };
  };
  // A port in the pool counts as a browser that the user has connected, so `take` opens a new tab
  // there and never asks a host for a view. Each call of `browse` connects anew, as a separate
  // task would.
  const browsers = new Browsers({} as ChatRunRequest, [{ port }]);
  connections.push(browsers);
  const permissions = new Permissions({ ask } as unknown as Run, { profile });
  const tools = pageTools({
    run: { pauses: 0 },
    isWatched: false,
    session: new SessionPages({
      // Two calls of `browse` with the same map act as two tasks of one session: the second finds
      // the tabs that the first has left.
      recall: <Value>(fact: string) => facts.get(fact) as Value | undefined,
      remember(fact, value) {
        facts.set(fact, value);
        return value;
      },
    }),
    browsers,
    permissions,
    asker: { agent: 'agent' },
    outsideWords: new OutsideWords(
      new UserWords(
        [
          ...['', 'links', 'more', 'tabs', 'leave', 'moved', 'frames', 'messages', 'last-words'],
          ...['again', 'going'],
        ]
          .map((path) => `Look at ${site}${path}`)
          .concat(`Compare ${stranger}known with ${stranger}around`),
      ),
    ),
    longTexts: new LongTexts('', []),
    savedFiles: new MadeFiles(),
  });
  // Uses a tool in the order of a real run: its approval is obtained first, and a refusal there
  // throws before the tool is used. Questions that come up during the use go through the same
  // `permissions`, so `asked` holds both kinds.
  async function act(name: string, input: object): Promise<string> {
    const tool = tools[name];
    const approval = await tool?.approval?.(input);
    if (approval) await permissions.obtain(approval, { agent: 'agent' });
    const how = { signal: new AbortController().signal, print() {}, wrote() {} };
    const result = await tool?.use(input, { ...how, isConfirmed: Boolean(approval) });
    return typeof result === 'object' ? result.text : (result ?? '');
  }
  return { asked, act };
}

// The three ways to the stranger are what the page loads, a script that moves the page, and a
// redirect by the server.
test.each(['', 'leave', 'moved'])(
  "the user's own page /%s tells other sites nothing before a yes, and then only those",
  async (path) => {
    const { host } = new URL(stranger);
    const refusing = browse('auto_reviewer', 'rejected');
    const page = await refusing.act('open_page', { url: site + path });
    expect(page).toContain(`may load nothing from ${host}`);
    expect(told).toEqual([]);
    // The page at `/` makes many requests to the stranger by different means, but the user gets a
    // single question for all of them.
    expect(refusing.asked).toEqual([expect.stringContaining(`load something from ${host}?\n`)]);
    expect(refusing.asked[0]).toContain(`${stranger}`);

    // This agent has permissions of its own, so the refusal above does not count for it.
    const allowing = browse('auto_reviewer', 'approved');
    await allowing.act('open_page', { url: site + path });
    expect(allowing.asked).toHaveLength(1);
    const wanted = path ? [path] : ['picture', 'script', 'page', 'page-socket', 'worker-socket'];
    // Scripts and workers may send their requests after the tool has returned, hence the polling.
    for (const name of wanted) await expect.poll(() => told).toContain(`/${name}?key=tulips`);
  },
);

test.each(['Shop', 'Address', 'Text'])(
  'what the page opens in a new tab tells them nothing either: %s',
  async (name) => {
    const refusing = browse('auto_reviewer', 'rejected');
    const page = await refusing.act('open_page', { url: `${site}tabs` });
    // Takes the ref from the page's text, with or without a role before the name: `[a1] link
    // "Shop` and `[a1] Shop` both give `a1`.
    const [, ref] = new RegExp(`\\[(\\w+)\\] (?:\\w+ ")?${name}`).exec(page) ?? [];
    const { host } = new URL(stranger);
    expect(await refusing.act('click', { ref })).toContain(`may load nothing from ${host}`);
    expect(told).toEqual([]);
    // The tab of the `Text` case is blank and has no host, yet the question has to name the site
    // that opened it.
    expect(refusing.asked).toEqual([
      expect.stringContaining(`${new URL(site).host} load something`),
    ]);
  },
);

test('a refusal holds for the sites that were named, and for no others', async () => {
  const { asked, act } = browse('auto_reviewer', 'rejected');
  await act('open_page', { url: site });
  // `/more` loads from both names. `stranger.test` was refused with the first page, so only
  // `other.test` brings a question, and the second visit brings none. That makes two questions for
  // three pages.
  for (const _ of ['first', 'again']) await act('open_page', { url: `${site}more` });
  expect(asked).toEqual([
    expect.stringContaining('load something from stranger.test:'),
    expect.stringContaining('load something from other.test:'),
  ]);
  expect(told).toEqual([]);
});

// The user's words include the address in the frame of `/messages`, so opening it directly would
// need no question. Inside a page of this computer it does, because the page could pass data on to
// it.
test.each([
  ['has a process of its own', 'frames'],
  ['shows what the user has named, but could be sent messages', 'messages'],
])('a frame tells them nothing either if it %s', async (_, path) => {
  const { asked, act } = browse('auto_reviewer', 'rejected');
  await act('open_page', { url: site + path });
  expect(asked).toEqual([expect.stringContaining('load something from stranger.test:')]);
  expect(told).toEqual([]);
});

test('frames of other sites show no page of this computer, which could send them messages', async () => {
  const { asked, act } = browse('auto_reviewer', 'rejected');
  const page = await act('open_page', { url: `${stranger}around` });
  expect(page).toMatch(/The frame http:\/\/127\.0\.0\.1:\d+\/framed was left out/);
  // `told` is not empty here, as the stranger's own page was asked for. A frame that had loaded
  // would have added `/framed?key=tulips`.
  expect(told).not.toContainEqual(expect.stringContaining('framed'));
  expect(asked).toEqual([]);
});

test('a page that is closed tells them nothing at the end, but still reaches its own server', async () => {
  await browse('auto_reviewer', 'rejected').act('open_page', { url: `${site}last-words` });
  const pages = await browser.pages();
  await pages.find((one) => one.url().endsWith('last-words'))?.close();
  // The page sends to the stranger first and to `/closed` second. Once `/closed` is there, the
  // handler has run, and the exact comparison below means something.
  await expect.poll(() => told).toContain('/closed');
  expect(told).toEqual(['/closed']);
});

test('a page tells them nothing while the next one is coming', async () => {
  await browse('auto_reviewer', 'rejected').act('open_page', { url: `${site}going` });
  // The user has named `/known`, so the move there is allowed. Until it comes, the page tries a
  // beacon every millisecond.
  await expect.poll(() => told).toContain('/known');
  expect(told).not.toContain('/going?key=tulips');
});

test.each(['the user', 'a task'])(
  'a page that a task has left open tells them nothing before %s goes on there',
  async (next) => {
    const facts = new Map();
    await browse('auto_reviewer', 'rejected', facts).act('open_page', { url: `${site}again` });
    await leaveAll();
    // The page tries every 300 ms, so a second gives it about three attempts with no task there.
    await sleep(1000);
    // The second task takes over the tab by way of `facts` and leaves it again. The silence has to
    // outlast that change as well.
    await browse('auto_reviewer', 'rejected', facts).act('read_page', {});
    await leaveAll();
    await sleep(1000);
    expect(told).toEqual([]);

    // With full access nothing is held back, and the page's next attempt to move away succeeds.
    if (next === 'a task') await browse('full_access', 'rejected', facts).act('read_page', {});
    else {
      const pages = await browser.pages();
      // The browser reports this click as a trusted `pointerdown`, which scripts in the page
      // cannot produce. That counts as the user's first use and ends the watch.
      await pages.find((one) => one.url().endsWith('again'))?.mouse.click(10, 10);
    }
    await expect.poll(() => told).toContain('/away?key=tulips');
  },
);

test('the user can go elsewhere from such a page by the address bar, and it tells them nothing', async () => {
  await browse('auto_reviewer', 'rejected').act('open_page', { url: `${site}last-words` });
  await leaveAll();
  const pages = await browser.pages();
  // Navigating over the test's own connection looks like the address bar: a new document that no
  // task wanted. `TabAfterTask` notes this when the navigation starts but ends only when the new
  // page is there, so the old page is still watched while it says its last words.
  await pages.find((one) => one.url().endsWith('last-words'))?.goto(`${stranger}typed`);
  expect(told).toContain('/typed');
  // A busy browser may leave out a page's last words, also those that would be allowed.
  await sleep(1000);
  expect(told).not.toContain('/last?key=tulips');
});

test('no page is opened if the browser does not tell what it loads', async () => {
  // Only the next call fails. The user would approve everything, so an empty `told` can only come
  // from the tab being closed, not from a refusal.
  vi.spyOn(OwnPages.prototype, 'watch').mockRejectedValueOnce(new Error('Not supported'));
  const opening = browse('auto_reviewer', 'approved').act('open_page', { url: site });
  await expect(opening).rejects.toThrow('A tab was closed');
  expect(told).toEqual([]);
});

test('a link that an agent may have written is asked about, but nothing with full access', async () => {
  const refusing = browse('auto_reviewer', 'rejected');
  const page = await refusing.act('open_page', { url: `${site}links` });
  const [, ref] = /\[(\w+)\] (?:\w+ ")?More/.exec(page) ?? [];
  // The link's address carries data that the agent may have put there, so the click itself needs a
  // yes.
  await expect(refusing.act('click', { ref })).rejects.toThrow('user refused');
  expect(told).toEqual([]);

  const free = browse('full_access', 'rejected');
  await free.act('open_page', { url: site });
  // Also shows that the sockets and calls of this page do reach `told` when nothing holds them
  // back. Without that, the empty lists in the other tests would prove little.
  for (const one of ['/page-socket?key=tulips', 'call']) {
    await expect.poll(() => told).toContain(one);
  }
  expect(free.asked).toEqual([]);
});

test('a service worker that is already there loads nothing for the page, but stays', async () => {
  await browse('full_access', 'rejected').act('open_page', { url: site });
  const [open] = (await browser.pages()).slice(-1);
  // `void` keeps the registration out of the result, which has to be passed back from the page as
  // plain data.
  await open?.evaluate(async () => void (await navigator.serviceWorker.ready));
  // The worker asks for `/message` only when the page has posted to it, so from here on it is
  // surely active and able to reach the stranger.
  await expect.poll(() => told, { timeout: 10_000 }).toContain('/message?key=tulips');
  told = [];
  await browse('auto_reviewer', 'rejected').act('open_page', { url: site });
  // The other tabs go on calling.
  expect(told.filter((one) => one !== 'call')).toEqual([]);
  // Counted from the first tab, which is still open: the second task may keep the worker away from
  // its own page, but not remove it for others.
  const left = await open?.evaluate(() => navigator.serviceWorker.getRegistrations());
  expect(left).toHaveLength(1);
});
