import { mkdtemp, readdir, readFile, rm, writeFile } from 'node:fs/promises';
import { createServer, type Server } from 'node:http';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { WebSocketServer } from 'ws';
import type { CdpBrowserEntry } from '#bridge/records.ts';
import { listenOnLoopback } from '#loopback/listen.ts';
import { createBrowserPool } from './browser-pool.ts';
import type { Service, ServiceContext } from './service.ts';

/** Answers like a browser's debugging port, and closes when asked to. */
class FakeBrowser {
  isBusy = false;
  isClosed = false;
  port = 0;
  private readonly server: Server;

  constructor() {
    this.server = createServer((_request, response) => {
      if (this.isBusy) response.statusCode = 503;
      const webSocketDebuggerUrl = 'ws://elsewhere.invalid/devtools/browser/1';
      response.end(JSON.stringify({ webSocketDebuggerUrl }));
    });
    new WebSocketServer({ server: this.server, path: '/devtools/browser/1' }).on(
      'connection',
      (socket) =>
        socket.on('message', (text) => {
          if (JSON.parse(String(text)).method !== 'Browser.close') return;
          this.isClosed = true;
          socket.close();
        }),
    );
  }
  async start(): Promise<this> {
    this.port = await listenOnLoopback(this.server);
    return this;
  }
  end(): void {
    this.server.close();
    this.server.closeAllConnections();
  }
}

let folder: string;
let file: string;
let browsers: FakeBrowser[];
let own: number | null;
let account: string | null;
let lists: CdpBrowserEntry[][];
let pool: Required<Service['operations']>;
let stop: () => Promise<void>;
const log = { info: vi.fn(), warn: vi.fn(), error: vi.fn() };

beforeEach(async () => {
  vi.useFakeTimers({ toFake: ['setInterval', 'clearInterval'] });
  folder = await mkdtemp(join(tmpdir(), 'quelix-pool-'));
  file = join(folder, 'cdp-browsers.json');
  browsers = await Promise.all([new FakeBrowser().start(), new FakeBrowser().start()]);
  own = null;
  account = 'ann';
  await startHost();
});
afterEach(async () => {
  await stop();
  for (const browser of browsers) browser.end();
  vi.useRealTimers();
  await rm(folder, { recursive: true });
});

async function startHost(): Promise<void> {
  lists = [];
  const notify = (_name: string, list: CdpBrowserEntry[]) => lists.push(list);
  const context = {
    notify,
    log,
    folders: { browserPool: file, profiles: join(folder, 'profiles') },
  };
  const service = createBrowserPool(context as unknown as ServiceContext, {
    ownPort: () => own,
    programs: { browser: null, launcher: '', cookies: join(folder, 'secure', 'cookies.json') },
    account: () => account,
  });
  await service.start();
  pool = service.operations as typeof pool;
  stop = service.stop;
}

async function connect(browser: FakeBrowser | undefined): Promise<CdpBrowserEntry> {
  const answer = await pool['add-cdp-browser'](browser?.port ?? 0, true, 'Mine');
  if (!answer.success) throw new Error(answer.error);
  return answer.browser;
}

test('added and removed browsers are reported to the page, and remembered for the next start', async () => {
  const [first, second] = [await connect(browsers[0]), await connect(browsers[1])];
  expect(first).toMatchObject({ port: browsers[0]?.port, isExternal: true, name: 'Mine' });
  expect(first.id).toMatch(/^cdp-\d+-[0-9a-z]{9}$/);
  await expect(connect(browsers[0])).rejects.toThrow('Browser with this port already exists');

  expect(await pool['remove-cdp-browser'](first.id)).toEqual({ success: true, browser: first });
  expect(browsers[0]?.isClosed).toBe(true);
  expect(await pool['remove-cdp-browser'](first.id)).toEqual({
    success: false,
    error: 'Browser not found',
  });
  expect(lists).toEqual([[first], [first, second], [second]]);

  await stop();
  await startHost();
  expect(await pool['get-cdp-browsers']()).toEqual([second]);
});

test("accounts don't see each other's browsers, and the first one gets those without an owner", async () => {
  const earlier = await connect(browsers[0]);
  await stop();
  await writeFile(file, JSON.stringify([{ ...earlier, account: undefined }]));
  await startHost();
  account = 'bob';
  expect(await pool['get-cdp-browsers']()).toEqual([]);
  // Both may use the same one.
  const own = await connect(browsers[0]);
  expect(lists.at(-1)).toEqual([own]);
  expect(await pool['remove-cdp-browser'](earlier.id)).toMatchObject({ success: false });
  account = 'ann';
  expect(await pool['get-cdp-browsers']()).toMatchObject([earlier]);
});

test("a removed browser keeps running if requested, or if it is the application's own", async () => {
  const [first, second] = [await connect(browsers[0]), await connect(browsers[1])];
  own = second.port;
  await pool['remove-cdp-browser'](first.id, false);
  await pool['remove-cdp-browser'](second.id);
  expect(browsers.map(({ isClosed }) => isClosed)).toEqual([false, false]);
  expect(await pool['get-cdp-browsers']()).toEqual([]);
});

test('a closed browser leaves the list after two checks, but a busy one stays', async () => {
  const [first] = [await connect(browsers[0]), await connect(browsers[1])];
  const fetched = vi.spyOn(globalThis, 'fetch');
  async function check(count: number): Promise<void> {
    fetched.mockClear();
    // Checks don't overlap.
    await vi.waitFor(() => {
      vi.advanceTimersByTime(3000);
      expect(fetched).toHaveBeenCalledTimes(count);
    });
    await Promise.allSettled(fetched.mock.results.map(({ value }) => value));
  }
  const busy = browsers[0] as FakeBrowser;
  browsers[1]?.end();
  busy.isBusy = true;
  await check(2);
  expect(await pool['get-cdp-browsers']()).toHaveLength(2);
  busy.isBusy = false;
  await check(2);
  busy.isBusy = true;
  await check(1);
  fetched.mockRestore();
  expect(await pool['get-cdp-browsers']()).toEqual([first]);
  // The list may still be being written.
  await stop();
  expect(JSON.parse(await readFile(file, 'utf8'))).toEqual([first]);
});

test.each(['{half', '{}', '[{"id":"cdp-1","port":"no"}]'])(
  'the file %s is kept aside',
  async (text) => {
    await stop();
    await writeFile(file, text);
    await startHost();
    expect(await pool['get-cdp-browsers']()).toEqual([]);
    const [aside = ''] = await readdir(folder);
    expect(await readFile(join(folder, aside), 'utf8')).toBe(text);
    await connect(browsers[0]);
    expect(JSON.parse(await readFile(file, 'utf8'))).toHaveLength(1);
  },
);
