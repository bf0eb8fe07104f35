/*
 * Drives a real browser against two loopback servers and checks which requests `answerRequests`
 * serves, rewrites, relays or refuses. `open` builds a fresh page whose HTML comes from the
 * interception itself. Scripts in that page report through `say`, those in its frames through
 * `postMessage`, and both end up in `said`, while `asked` and `outside` record what reached the
 * file server and which addresses the page tried to leave for. Reports arrive asynchronously and
 * in no fixed order, so tests wait for them with `hears`.
 */
import { mkdtemp, rm } from 'node:fs/promises';
import { createServer, type IncomingMessage, type Server, type ServerResponse } from 'node:http';
import type { AddressInfo } from 'node:net';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import type { Browser, CDPSession, Page } from 'puppeteer-core';
import { afterAll, beforeAll, beforeEach, expect, test, vi } from 'vitest';
import { localFilePath, toLocalFileTwin, toLocalFileUrl } from '#bridge/local-file-address.ts';
import { listenOnLoopback } from '#loopback/listen.ts';
import { PAGE_ORIGIN } from './page-address.ts';
import { answerRequests } from './page-requests.ts';
import { launchForTest } from './testing.ts';

/**
 * Must stand above `FILES`, whose initializer already calls `silence` and reads this value.
 */
const SAMPLE_RATE = 8000;
const FILES: Record<string, { type: string; body: Buffer }> = {
  '/dot.svg': {
    type: 'image/svg+xml',
    body: Buffer.from('<svg xmlns="http://www.w3.org/2000/svg" width="30" height="20"/>'),
  },
  '/code.js': { type: 'text/javascript', body: Buffer.from('globalThis.codeRan = true') },
  '/look.css': { type: 'text/css', body: Buffer.from('body { color: rgb(1, 2, 3) }') },
  '/site.html': { type: 'text/html', body: Buffer.from('<p>a web page</p>') },
  '/paper.pdf': { type: 'application/pdf', body: onePagePdf() },
  '/sound.wav': { type: 'audio/wav', body: silence(600) },
};

let profile: string;
let browser: Browser;
let page: Page;
let control: CDPSession;
let fileServer: Server;
let otherServer: Server;
/** The requests that reached the servers. */
let asked: IncomingMessage[];
/** Messages from the page and its frames. */
let said: string[];
let outside: string[];

beforeAll(async () => {
  profile = await mkdtemp(join(tmpdir(), 'quelix-requests-'));
  [browser, fileServer, otherServer] = await Promise.all([
    launchForTest(profile),
    listen(sendFile),
    listen((request, response) => {
      // Echoes the path and the key, so a test can see that a relayed request kept its header. No
      // CORS header is sent, so the browser itself keeps pages from reading this answer.
      response.setHeader('Content-Type', 'application/json');
      response.end(JSON.stringify({ path: request.url, key: request.headers.authorization }));
    }),
  ]);
});
afterAll(async () => {
  // Optional calls, because `beforeAll` may have failed halfway. The browser ends before its
  // profile is deleted, as it still writes there.
  await browser?.close();
  await rm(profile, { recursive: true, force: true, maxRetries: 10 });
  // `close` only stops new connections, so those kept alive are cut first.
  for (const server of [fileServer, otherServer]) server?.closeAllConnections();
  for (const server of [fileServer, otherServer]) server?.close();
});
beforeEach(() => {
  asked = [];
  said = [];
  outside = [];
});

async function open(html: string): Promise<void> {
  await page?.close();
  // The session belongs to the browser and outlives the page. Left attached, it would go on
  // answering requests with the previous test's options and frame id.
  await control?.detach();
  control = await browser.target().createCDPSession();
  page = await browser.newPage();
  await page.exposeFunction('say', (text: string) => void said.push(text));
  // The id of a page's target is also the id of its main frame, which paused requests carry as
  // `frameId`.
  const top = await page.createCDPSession();
  const { targetInfo } = await top.send('Target.getTargetInfo');
  await answerRequests(control, {
    onOtherDocument() {},
    mainFrameId: targetInfo.targetId,
    // Every path gets the same document. Its message handler comes before `html`, so no report
    // from a frame is missed.
    readPageFile: async () => ({
      type: 'text/html',
      body: Buffer.from(`<body><script>onmessage = ({ data }) => say(data)</script>${html}`),
    }),
    // `sendFile` looks the path up in `FILES`; an address without a path becomes an empty one and
    // gets a 404.
    findLocalFile: async (address) =>
      `${addressOf(fileServer)}/?path=${encodeURIComponent(localFilePath(address) ?? '')}`,
    onOutsideAddress: (address) => outside.push(address),
  });
  await page.goto(`${PAGE_ORIGIN}/`);
}

/**
 * Compares sorted copies, because frames finish in any order. Repeated texts count, so two equal
 * reports must be expected twice.
 */
const hears = (...texts: string[]) =>
  vi.waitFor(() => expect(said.toSorted()).toEqual(texts.toSorted()));

/** A previewed document, sandboxed as the page does it. */
function sandboxed(html: string, policy?: string): string {
  const meta = policy && `<meta http-equiv="Content-Security-Policy" content="${policy}">`;
  // Ampersands go first, or those of `&quot;` would be escaped again: `"a&b"` becomes
  // `&quot;a&amp;b&quot;`.
  const document = `${meta ?? ''}<body>${html}`.replaceAll('&', '&amp;').replaceAll('"', '&quot;');
  return `<iframe sandbox="allow-scripts" srcdoc="${document}"></iframe>`;
}

/**
 * The image's address is relative and thus depends on `<base>`. The last script waits for the
 * style sheet and the script before it. In the top page `parent` is the window itself, so the same
 * code reports from both places.
 */
const SHOWN_FILES = `
  <link rel="stylesheet" href="${toLocalFileUrl('/look.css')}">
  <script src="${toLocalFileUrl('/code.js')}"></script>
  <img src="dot.svg" onload="parent.postMessage('image ' + naturalWidth, '*')">
  <script>parent.postMessage('script ' + codeRan + ' ' + getComputedStyle(document.body).color, '*')</script>`;

test('the page and a fenced document under its policy show local files', async () => {
  // `'unsafe-inline'` is for the reporting script and the `onload` attribute; the files themselves
  // need `localfile:`.
  const policy =
    "default-src 'none'; script-src 'unsafe-inline' localfile:; style-src localfile:; img-src localfile:";
  const base = '<base href="localfile://preview/">';
  await open(`${base}${SHOWN_FILES}${sandboxed(base + SHOWN_FILES, policy)}`);
  // One report of each kind comes from the page and one from the frame.
  await hears(...Array(2).fill('image 30'), ...Array(2).fill('script true rgb(1, 2, 3)'));
});

test('the page reads a file, seeks in a sound and shows a PDF file', async () => {
  await open(`
    <audio src="${toLocalFileTwin('/sound.wav')}"></audio>
    <iframe src="${toLocalFileTwin('/paper.pdf')}"></iframe>
    <script>
      const sound = document.querySelector('audio');
      sound.onloadedmetadata = () => { sound.currentTime = 500 };
      sound.onseeked = () => say('at ' + sound.currentTime);
      fetch('${toLocalFileTwin('/look.css')}', { headers: { Range: 'bytes=0-3' } })
        .then(async (file) => say(file.status + await file.text() + file.headers.get('Content-Range')));
    </script>`);
  // The second text joins the status 206, the four bytes `body` and the range header, which
  // scripts can read only because `shareWithPage` exposes it. Second 500 of the sound lies near
  // byte 500 × 8000 = 4,000,000, hence the seven digits sought below.
  await hears('at 500', '206bodybytes 0-3/28');
  // The player fetched only the second half.
  expect(asked.some(({ headers }) => /bytes=[1-9]\d{6}/.test(headers.range ?? ''))).toBe(true);
  // Chromium shows PDF files in a built-in extension, whose target appears once the viewer has
  // started.
  await vi.waitFor(async () => {
    const types = browser.targets().map((target) => target.url());
    expect(types.some((address) => address.startsWith('chrome-extension:'))).toBe(true);
  });
});

test("a fenced document can neither read nor frame a local file, and web pages can't be framed", async () => {
  const attempts = ['/look.css', '/paper.pdf'].map(
    (path) => `
    <script>fetch('${toLocalFileTwin(path)}').then(
      () => parent.postMessage('read', '*'), () => parent.postMessage('refused', '*'))</script>
    <iframe src="${toLocalFileTwin(path)}"></iframe>`,
  );
  // The page itself may frame local PDF files only, and `localfile:` never serves a document, so
  // both forms of the HTML file fail.
  await open(`${sandboxed(attempts.join(''))}
    <iframe src="${toLocalFileTwin('/site.html')}"></iframe>
    <iframe src="${toLocalFileUrl('/site.html')}"></iframe>
    <iframe src="${addressOf(otherServer)}/"></iframe>`);
  // One refusal for each path. Blocked frames report nothing, but a local file let through would
  // show in `asked`.
  await hears('refused', 'refused');
  expect(asked).toEqual([]);
  expect(outside).toEqual([]);
});

test('the host relays requests only to model servers and browsers', async () => {
  const server = addressOf(otherServer);
  const ask = (path: string, to: string) =>
    `fetch('${server}${path}', { headers: { Authorization: 'Bearer key' } }).then(
      async (answer) => ${to}(JSON.stringify(await answer.json())), () => ${to}('refused'));`;
  await open(`
    <script>${['/v1/models', '/json/version', '/private'].map((path) => ask(path, 'say')).join('')}</script>
    ${sandboxed(`<script>
      const tell = (text) => parent.postMessage('frame ' + text, '*');
      ${ask('/v1/models', 'tell')}</script>`)}`);
  // The page gets the first two answers through the relay. `/private` isn't relayed, and neither
  // is anything a frame asks for, so there the browser's own CORS check refuses.
  await hears(
    '{"path":"/v1/models","key":"Bearer key"}',
    '{"path":"/json/version","key":"Bearer key"}',
    'refused',
    'frame refused',
  );
});

test('the page goes to no other address', async () => {
  await open('');
  // A local file is refused as the main document without a call to `onOutsideAddress`, so
  // `outside` later holds just the web address.
  await page.evaluate((paper) => {
    location.href = paper;
  }, toLocalFileTwin('/paper.pdf'));
  await page.evaluate("location = 'https://example.test/'");
  await vi.waitFor(() => expect(outside).toEqual(['https://example.test/']));
  expect(page.url()).toBe(`${PAGE_ORIGIN}/`);
});

async function listen(answer: (request: IncomingMessage, response: ServerResponse) => void) {
  const server = createServer(answer);
  await listenOnLoopback(server);
  return server;
}

function addressOf(server: Server): string {
  return `http://127.0.0.1:${(server.address() as AddressInfo).port}`;
}

function sendFile(request: IncomingMessage, response: ServerResponse): void {
  asked.push(request);
  const file = FILES[new URL(request.url ?? '', 'http://x').searchParams.get('path') ?? ''];
  if (!file) return void response.writeHead(404).end();
  // `to` is empty for an open range such as `bytes=4000044-`, which runs to the end of the file.
  const [, from, to] = /^bytes=(\d+)-(\d*)/.exec(request.headers.range ?? '') ?? [];
  const start = Number(from ?? 0);
  // The last byte of a range is inclusive: `bytes=0-3` gives start 0, end 4 and a length of 4.
  const end = to ? Number(to) + 1 : file.body.length;
  // `from` is still a string here, so a range starting at `'0'` counts as given.
  response.writeHead(from ? 206 : 200, {
    'Content-Type': file.type,
    'Content-Length': end - start,
    'Accept-Ranges': 'bytes',
    ...(from && { 'Content-Range': `bytes ${start}-${end - 1}/${file.body.length}` }),
  });
  response.end(file.body.subarray(start, end));
}

function onePagePdf(): Buffer {
  return Buffer.from(
    '%PDF-1.4\n1 0 obj<</Type/Catalog/Pages 2 0 R>>endobj\n2 0 obj<</Type/Pages/Count 1/Kids[3 0 R]>>endobj\n3 0 obj<</Type/Page/Parent 2 0 R/MediaBox[0 0 100 100]>>endobj\ntrailer<</Size 4/Root 1 0 R>>\n%%EOF',
  );
}

function silence(seconds: number): Buffer {
  const length = SAMPLE_RATE * seconds;
  // A WAV header of 44 bytes, then one unsigned byte per sample, for which 128 is the silent
  // middle.
  const sound = Buffer.alloc(44 + length, 128);
  sound.write('RIFF');
  // The size leaves out the first 8 bytes: 44 + length − 8.
  sound.writeUInt32LE(36 + length, 4);
  sound.write('WAVEfmt ', 8);
  sound.writeUInt32LE(16, 16);
  // Two 16-bit fields in one write: format 1 (PCM) in the low half, one channel in the high half.
  sound.writeUInt32LE(0x10001, 20);
  sound.writeUInt32LE(SAMPLE_RATE, 24);
  sound.writeUInt32LE(SAMPLE_RATE, 28);
  // Again two fields: 1 byte per sample frame, then 8 bits per sample.
  sound.writeUInt32LE(0x80001, 32);
  sound.write('data', 36);
  sound.writeUInt32LE(length, 40);
  return sound;
}
