/*
 * Checks, from both ends, a browser whose pages are painted into the window of another browser.
 * `beforeAll` starts the window's browser with the painting layer, then connects an agent, which
 * makes the automation browser start and open the view. Tests press and type in `window` and look
 * for the effect in `page`, or change `page` and read the colours that `window` shows. They share
 * the view, the page, the mocks and the temporary folder, and run in order. Once the agent has
 * closed the shared page and then the browser, the remaining tests open views of their own.
 */
import { execFile } from 'node:child_process';
import { once } from 'node:events';
import { existsSync } from 'node:fs';
import { mkdtemp, readdir, rm, writeFile } from 'node:fs/promises';
import { createServer, type Server } from 'node:http';
import { tmpdir } from 'node:os';
import { basename, join } from 'node:path';
import { promisify } from 'node:util';
import { chromium } from '@playwright/test';
import { type Browser, connect, type Page } from 'puppeteer-core';
import { afterAll, beforeAll, expect, test, vi } from 'vitest';
import { WebSocket } from 'ws';
import { noteDeletion } from '#browsers/deleted-cookies.ts';
import { listenOnLoopback } from '#loopback/listen.ts';
import { freePort } from '../../tools/services.mjs';
import { createAutomationBrowser } from './automation-browser.ts';
import { bundleLayer, openLayerPage, startBrowser } from './drawn-over-page/layer-in-browser.ts';
import { findBrowser } from './find-browser.ts';
import { createWindowSurfaces } from './views/window-surfaces.ts';
import type { AutomationBrowser, AutomationView } from './views.ts';

/**
 * The fragment tells the view's page from the plain blank page that the browser opens first.
 */
const START = 'about:blank#start';
/**
 * Covers x from 100 to 499 and y from 50 to 349. A point of the window minus (100, 50) is a point
 * of the page, so (300, 250) shows the page's (200, 200).
 */
const PLACE = { x: 100, y: 50, width: 400, height: 300 };
const MENU = { menus: [], hiddenItems: [], contextMenu: [] };
/** Like the page's own dialogs, it keeps the focus and closes on a press outside. */
const WINDOW_PAGE = `<!doctype html><input id=own autofocus><script>
  outside = 0;
  for (const type of ['pointerdown', 'focusin', 'keydown'])
    document.addEventListener(type, (event) => { if (event.target !== own) outside++ });
  own.addEventListener('focusout', (event) => { if (event.relatedTarget) own.focus() });
</script>`;
/**
 * The positions belong to the clicks in the tests. A click at (130, 160) in the window lands at
 * (30, 110) in the page, on the link, and (320, 160) lands at (220, 110), on the file input. The
 * page's point (200, 200) must stay free, because the tests read the background there.
 */
const SITE = `<!doctype html><body style="margin:0;background:rgb(0,128,0)">
  <input id=field style="position:absolute;left:20px;top:20px;width:100px;height:20px">
  <input id=file type=file style="position:absolute;left:200px;top:100px">
  <a href="/opened" target=_blank style="position:absolute;left:20px;top:100px">open</a>
  <button style="position:absolute;left:20px;top:200px"
    onclick="document.body.style.background='rgb(0,0,128)'">blue</button>
  <a id=bill download=bill.txt href="/bill">bill</a>`;

let folder: string;
let site: Server;
let siteAddress: string;
let windowBrowser: Browser;
let window: Page;
let automation: AutomationBrowser;
let view: AutomationView;
let agents: Browser;
/** The view's page, as agents access it. */
let page: Page;
/**
 * The path of each request to the site, in order. It is not emptied between tests, so they filter
 * it.
 */
const asked: (string | undefined)[] = [];
const navigated: string[] = [];
/**
 * Not reset between tests, so the expected number of calls goes on from one test to the next.
 */
const gone = vi.fn();
const chooseFiles = vi.fn(async () => [import.meta.filename]);

beforeAll(async () => {
  folder = await mkdtemp(join(tmpdir(), 'quelix-automation-'));
  // The browser's download folder is looked up through this setting, so it must be in place before
  // the automation browser exists. Otherwise the downloads would land outside the temporary
  // folder.
  vi.stubEnv('XDG_CONFIG_HOME', folder);
  await writeFile(join(folder, 'user-dirs.dirs'), `XDG_DOWNLOAD_DIR="${folder}/Saved"`);
  // Each path gets the same page. So a newly opened window starts with a green background,
  // whatever colour its opener has by then.
  site = createServer((request, response) => {
    asked.push(request.url);
    response.setHeader('Content-Type', 'text/html').end(SITE);
  });
  siteAddress = `http://127.0.0.1:${await listenOnLoopback(site)}/`;

  const [started, script] = await Promise.all([startBrowser(), bundleLayer()]);
  windowBrowser = started;
  // The surfaces need the layer, and the layer's page needs `onInput`. The arrow function breaks
  // this circle, but it must not be called before `opened` has its value, or it throws.
  const { surfaces, onInput } = createWindowSurfaces(() => opened.layer);
  const opened = await openLayerPage(
    windowBrowser,
    script,
    { '/': WINDOW_PAGE },
    { menu: MENU, onSurfaceInput: onInput },
  );
  window = opened.page;

  const profileFolder = join(folder, 'profile');
  automation = await createAutomationBrowser({
    browser: findBrowser(),
    openProfile: async () => ({
      folder: profileFolder,
      savedCookies: join(folder, 'cookies.json'),
      // The first cookie names no site. The first test expects that the second one arrives
      // nevertheless.
      readCookies: async () => [
        { name: 'bad', value: '' },
        { name: 'saved', value: 'yes', domain: '127.0.0.1', path: '/' },
      ],
    }),
    firstPort: await freePort(),
    window: () => ({ surfaces, chooseFiles, chooseFolder: async () => null }),
    async openViews() {
      // Runs at each connection, but opens a view just once. `view` keeps its value even after its
      // page has closed, so later tests can't rely on a connection to open another.
      view ??= await automation.openView(START, {
        onNavigated: (address) => navigated.push(address),
        onGone: gone,
      });
    },
  });
  // Creating the automation browser opens the port but starts no process. The profile folder
  // appears when the agent connects below.
  expect(existsSync(profileFolder)).toBe(false);
  // With its default viewport, Puppeteer would impose a size of its own on the page, and the
  // layout would no longer follow the view's place.
  agents = await connect({
    browserURL: `http://127.0.0.1:${automation.port}`,
    defaultViewport: null,
  });
  [page] = (await agents.pages()) as [Page];
});
afterAll(async () => {
  vi.unstubAllEnvs();
  // The question marks let the cleanup run even if `beforeAll` failed halfway.
  await agents?.disconnect();
  // Both browsers must have ended before the folder goes, since a running one can still write to
  // its profile.
  await Promise.all([automation?.close(), windowBrowser?.close()]);
  site?.close();
  await rm(folder, { recursive: true, force: true, maxRetries: 10 });
});

/** The colour that the user sees at a point of the window. */
async function colour(x: number, y: number): Promise<number[]> {
  const picture = await window.screenshot({
    encoding: 'base64',
    clip: { x, y, width: 1, height: 1 },
  });
  // The window's own page decodes the picture, through a canvas of one pixel, so the tests need no
  // image library. The fourth value, the opacity, is cut off.
  return window.evaluate(async (data) => {
    const bytes = Uint8Array.from(atob(data), (letter) => letter.charCodeAt(0));
    const bitmap = await createImageBitmap(new Blob([bytes]));
    const context = new OffscreenCanvas(1, 1).getContext('2d');
    context?.drawImage(bitmap, 0, 0);
    return [...(context?.getImageData(0, 0, 1, 1).data ?? [])].slice(0, 3);
  }, picture);
}

const GREEN = [0, 128, 0];
const BLUE = [0, 0, 128];
const WHITE = [255, 255, 255];
/**
 * A precision of -1 allows a difference of less than 10 / 2 = 5, so 124 to 132 pass for 128.
 * Painting and capturing may shift colours slightly.
 */
const nearly = (wanted: number[]) =>
  wanted.map((part) => expect.closeTo(part, -1) as unknown as number);
/**
 * Tries again until the colour is there. A colour that was there before passes at once, so this
 * proves a change only if the point looked different.
 */
const seen = (x: number, y: number, wanted: number[]) =>
  vi.waitFor(async () => expect(await colour(x, y)).toEqual(nearly(wanted)));

test('the browser starts when an agent connects, with the view and the saved cookies', async () => {
  expect(page.url()).toBe(START);
  await page.goto(siteAddress);
  // Exactly one entry: opening the view at its start address must not count as a navigation.
  expect(navigated).toEqual([siteAddress]);
  expect(await page.evaluate('document.cookie')).toBe('saved=yes');
});

test('what agents download arrives also without encryption, and replaces nothing', async () => {
  // Browsers trust addresses that are certainly on this computer.
  await page.goto(siteAddress.replace('127.0.0.1', '0.0.0.0'));
  // This session never sets the download behaviour itself. So it hears of downloads through
  // `SharedPipe.tellAboutDownload`, which passes the host's events on to sessions that control the
  // whole browser.
  const session = await agents.target().createCDPSession();
  const paths: string[] = [];
  session.on('Browser.downloadProgress', async ({ guid, state }) => {
    if (state !== 'completed') return;
    const answer = await fetch(`http://127.0.0.1:${automation.port}/json/download/${guid}`);
    paths.push((await answer.json()).path);
  });
  // Waits for each download before starting the next, so that the order of the names is certain.
  for (const count of [1, 2]) {
    await page.evaluate(() => document.querySelector<HTMLElement>('#bill')?.click());
    await vi.waitFor(() => expect(paths).toHaveLength(count), 5000);
  }
  expect(paths).toEqual(['bill.txt', 'bill (2).txt'].map((name) => join(folder, 'Saved', name)));
  expect(await readdir(join(folder, 'Saved'))).toHaveLength(2);
  await session.detach();
  // The following tests expect the page at this address again.
  await page.goto(siteAddress);
});

test('agents can use several libraries at the same time', async () => {
  const others = await chromium.connectOverCDP(`http://127.0.0.1:${automation.port}`);
  const [context] = others.contexts();
  expect(context?.pages().map((one) => one.url())).toEqual([siteAddress]);
  const opened = await context?.newPage();
  await opened?.goto(`${siteAddress}other`);
  expect(await opened?.title()).toBe('');
  await opened?.close();
  await others.close();
  // The other library has closed its page and its connection, but the first agent's page must
  // still answer.
  expect(await page.evaluate('location.href')).toBe(siteAddress);
});

/**
 * Only root can start a process as another user, which the test needs.
 */
const isRoot = process.platform === 'linux' && process.getuid?.() === 0;
test.skipIf(!isRoot)('nobody else on this computer gets in', async () => {
  // `fetch` may never settle if the connection is closed at once.
  const visit = `require('http')
    .get('http://127.0.0.1:${automation.port}/json/version', (answer) => {
      console.log(answer.statusCode);
      answer.resume();
    })
    .on('error', ({ code }) => console.log(code))`;
  const asUser = (uid: number) => promisify(execFile)(process.execPath, ['-e', visit], { uid });
  expect((await asUser(0)).stdout).toBe('200\n');
  // The connection ends without an answer, and timing decides which of the two errors the client
  // sees. The `m` flag lets `$` match before the line break that `console.log` adds.
  expect((await asUser(65_534)).stdout).toMatch(/^(ECONNRESET|EPIPE)$/m);
});

test('a web page can neither query nor control the browser', async () => {
  const address = `127.0.0.1:${automation.port}`;
  // Browsers send an origin without the slash at its end, so it is cut off.
  const headers = { Origin: siteAddress.slice(0, -1) };
  expect((await fetch(`http://${address}/json/list`, { headers })).status).toBe(403);
  // The same port answers without an `Origin` header, so it is the header that makes the
  // difference.
  const { webSocketDebuggerUrl } = await (await fetch(`http://${address}/json/version`)).json();
  const socket = new WebSocket(webSocketDebuggerUrl, { headers });
  const [error] = await once(socket, 'error');
  expect(error.message).toContain('403');
});

test('the page is painted in its place, with a layout that fits, and follows it', async () => {
  await view.show(PLACE);
  await seen(300, 250, GREEN);
  // One pixel to the left of the view, whose first column is 100.
  await seen(99, 250, WHITE);
  expect(await page.evaluate('[innerWidth, innerHeight]')).toEqual([400, 300]);

  // The view now covers x from 200 to 399. So 150 must be uncovered again, and 399 is its last
  // column.
  await view.move({ ...PLACE, x: 200, width: 200 });
  await seen(150, 250, WHITE);
  await seen(399, 250, GREEN);
  expect(await page.evaluate('innerWidth')).toBe(200);
  await view.move(PLACE);
});

test("the view gets the user's input, and the window's page doesn't notice it", async () => {
  await window.mouse.click(150, 80);
  await window.keyboard.type('Grüße');
  await window.keyboard.press('Backspace');
  await page.waitForFunction('field.value === "Grüß"');
  // The composition goes to the window's page, as from a real input method, and has to find its
  // way to the view.
  const inputMethod = await window.createCDPSession();
  const composition = { text: 'に', selectionStart: 1, selectionEnd: 1 };
  await inputMethod.send('Input.imeSetComposition', composition);
  await page.waitForFunction('field.value === "Grüßに"');
  // Committing text replaces the unfinished composition, so the first character disappears instead
  // of staying before the new one.
  await inputMethod.send('Input.insertText', { text: '日' });
  await page.waitForFunction('field.value === "Grüß日"');
  await window.mouse.click(130, 260);
  await seen(300, 250, BLUE);
  // The window's page counts events that reach anything but its own field. The click, the keys and
  // the composition above must have caused none.
  expect(await window.evaluate('outside')).toBe(0);

  await window.mouse.click(20, 15);
  await window.keyboard.type('own');
  expect(await window.evaluate('own.value')).toBe('own');
});

test('a page that changes while the window is busy is shown as it is in the end', async () => {
  // The timer lets `evaluate` return before the window's thread is blocked for a second, so the
  // page can change meanwhile.
  await window.evaluate(() =>
    setTimeout(() => {
      const end = performance.now() + 1000;
      while (performance.now() < end);
    }),
  );
  await page.evaluate(async () => {
    const painted = () => new Promise(requestAnimationFrame);
    for (let red = 0; red < 20; red++) {
      document.body.style.background = `rgb(${red},0,0)`;
      // The callback runs before its frame is drawn. The second wait therefore ends after the
      // colour has had a frame of its own.
      await painted();
      await painted();
    }
    document.body.style.background = 'rgb(0,128,0)';
  });
  await seen(300, 250, GREEN);
});

test('only the user is asked for a file', async () => {
  const name = 'file.files[0]?.name';
  await window.mouse.click(320, 160);
  await page.waitForFunction(name);
  expect(chooseFiles).toHaveBeenCalledOnce();

  await view.hide();
  // The agent's click comes while the view is hidden and must not ask the user. If it did, the
  // count below would reach 3 instead of 2.
  await page.click('#file');
  await view.show(PLACE);
  // Whoever gives the page back before they have chosen has changed their mind.
  chooseFiles.mockImplementationOnce(async () => {
    void view.hide();
    return ['/etc/hosts'];
  });
  await window.mouse.click(320, 160);
  await vi.waitFor(() => expect(chooseFiles).toHaveBeenCalledTimes(2));
  await view.show(PLACE);
  // The file from the first choice is still there, so the one returned after hiding was not used.
  expect(await page.evaluate(name)).toBe(basename(import.meta.filename));
});

test('the user is also asked for a file in a frame of another site', async () => {
  // Another host name makes it another site, though the server is the same. The frame fills the
  // page, so the same click reaches the file input inside it.
  await page.evaluate(`{
    const frame = document.createElement('iframe');
    frame.src = location.href.replace('127.0.0.1', 'localhost');
    frame.style = 'position:absolute;inset:0;width:100%;height:100%;border:0';
    document.body.append(frame);
  }`);
  const frame = await page.waitForFrame((one) => one.url().includes('localhost'));
  await frame.waitForSelector('#file');
  await window.mouse.click(320, 160);
  await frame.waitForFunction('file.files[0]?.name');
  await page.reload();
});

test('a new window covers the page that opened it, until it closes or an agent goes back', async () => {
  // Blue marks the opener, since the new window comes up green.
  await page.evaluate('document.body.style.background = "rgb(0,0,128)"');
  await seen(300, 250, BLUE);
  await window.mouse.click(130, 160);
  await seen(300, 250, GREEN);
  // The new page must be loaded just once, even though the view takes it over while it opens.
  expect(asked.filter((path) => path === '/opened')).toHaveLength(1);
  await vi.waitFor(() => expect(view.address()).toContain('/opened'));
  const opened = (await agents.pages()).find((one) => one.url().endsWith('/opened'));
  // `SharedPipe` sees this command from the agent and tells the views, which then show that page.
  await page.bringToFront();
  await seen(300, 250, BLUE);
  await opened?.bringToFront();
  await seen(300, 250, GREEN);
  await opened?.close();
  await seen(300, 250, BLUE);
  expect(view.address()).toBe(siteAddress);
  await page.reload();
});

test('a hidden view leaves the window at once, and can still be captured and shown again', async () => {
  await view.hide();
  // Read without retries: the view must have left by the time `hide` resolves.
  expect(await colour(300, 250)).toEqual(WHITE);
  const picture = await view.capture({ quality: 60 });
  // A JPEG picture starts with these three bytes.
  expect([...picture.subarray(0, 3)]).toEqual([0xff, 0xd8, 0xff]);

  await view.show(PLACE);
  await seen(300, 250, GREEN);
});

test('a view closed by an agent is reported and leaves the window, and the next one works', async () => {
  await page.close();
  await vi.waitFor(() => expect(gone).toHaveBeenCalledOnce());
  await seen(300, 250, WHITE);

  const next = await automation.openView(START, { onNavigated() {}, onGone: gone });
  await next.close();
  await vi.waitFor(async () => expect(await agents.pages()).toHaveLength(0));
  // Still one call, from the page that the agent closed. Closing a view through its own `close` is
  // not reported.
  expect(gone).toHaveBeenCalledOnce();
});

test('the browser starts again after an agent has ended it', async () => {
  await automation.openView(START, { onNavigated() {}, onGone: gone });
  await agents.close();
  // Comes right after the agent's command, when the old process may still be ending. `openView`
  // then waits for its end and tries once more with a new browser.
  await automation.openView(START, { onNavigated() {}, onGone() {} });
  expect(gone).toHaveBeenCalledTimes(2);
  const again = await connect({ browserURL: `http://127.0.0.1:${automation.port}` });
  expect(await again.pages()).toHaveLength(1);
  await again.disconnect();
});

const openView = (name: string) =>
  automation.openView(`about:blank#${name}`, { onNavigated() {}, onGone() {} });
const connectAgent = () => connect({ browserURL: `http://127.0.0.1:${automation.port}` });

test('the browser can end while nobody uses it, and its sites still know it afterwards', async () => {
  const [used, other] = [await openView('used'), await openView('other')];
  const agent = await connectAgent();
  // Takes just this target's page, because Puppeteer enables the page's events when it creates
  // one, and `SharedPipe` counts that as work. Asking for all pages would mark the other view,
  // too.
  const worked = await agent
    .targets()
    .find((target) => target.url().endsWith('#used'))
    ?.page();
  await worked?.goto(siteAddress);
  // Without an expiry date, the cookie lasts as long as the browser's process. It comes back below
  // because the host reads such cookies before ending the browser and puts them in at the next
  // start.
  await worked?.evaluate('document.cookie = "session=open"');
  expect([used, other].map((one) => one.isAtWork())).toEqual([true, false]);
  // Agents can leave a page and still watch it.
  const left = `http://127.0.0.1:${automation.port}/json/left/${used.targetIds()[0]}`;
  await fetch(left, { method: 'PUT' });
  expect(used.isAtWork()).toBe(false);
  await agent.disconnect();
  await vi.waitFor(() => expect(automation.hasAgents()).toBe(false));

  // Somebody needs it again at once.
  const ended = automation.end();
  // Opened before `ended` is awaited, so that the new start overlaps with the ending.
  await openView('next');
  await ended;
  const next = await connectAgent();
  const [again] = await next.pages();
  await again?.goto(siteAddress);
  expect(await again?.evaluate('document.cookie')).toContain('session=open');
  expect(await next.pages()).toHaveLength(1);
  await next.disconnect();
});

test('cookies that the user has deleted are gone once the browser starts again', async () => {
  // Cookies belong to a host name, so deleting those of one site must leave the other's alone.
  const sites = [siteAddress, siteAddress.replace('127.0.0.1', 'localhost')];
  const visit = async (script: string) => {
    await openView('visit');
    const agent = await connectAgent();
    const [visited] = await agent.pages();
    const results: unknown[] = [];
    for (const address of sites) {
      await visited?.goto(address);
      results.push(await visited?.evaluate(script));
    }
    await agent.disconnect();
    // Each visit ends the browser, so the next one has to start it again. Noted deletions are
    // applied at that start.
    await automation.end();
    return results;
  };
  // One cookie stays in the profile, the other is carried over by the host. The deletion has to
  // reach both.
  await visit('document.cookie = "user=ann; max-age=9999"; document.cookie = "session=open"');
  await noteDeletion(join(folder, 'cookies.json'), '127.0.0.1');
  expect(await visit('document.cookie')).toEqual(['', 'user=ann; session=open']);
});
