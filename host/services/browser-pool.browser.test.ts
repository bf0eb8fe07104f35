import { execFileSync } from 'node:child_process';
import { chmod, mkdtemp, readFile, rm, writeFile } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { fileURLToPath } from 'node:url';
import { build } from 'esbuild';
import { connect } from 'puppeteer-core';
import { afterAll, afterEach, beforeAll, beforeEach, expect, test, vi } from 'vitest';
import { cookiesOf } from '#browsers/account-places.ts';
import { noteDeletion } from '#browsers/deleted-cookies.ts';
import type { BrowserPrograms } from '#browsers/launch.ts';
import { findBrowser } from '#host/platform/index.ts';
import { createBrowserPool } from './browser-pool.ts';
import type { Service, ServiceContext } from './service.ts';

const root = fileURLToPath(new URL('../..', import.meta.url));
// Within the repository, so that the bundle finds its packages.
const launcher = join(root, 'node_modules', '.cache', `launched-browser-${process.pid}.mjs`);

beforeAll(() =>
  build({
    absWorkingDir: root,
    entryPoints: ['host/platform/agents-port/launched-browser.ts'],
    outfile: launcher,
    bundle: true,
    platform: 'node',
    format: 'esm',
    packages: 'external',
  }),
);
afterAll(() => rm(launcher, { force: true }));

const programs: BrowserPrograms = { browser: null, launcher, cookies: '' };
let folder: string;
let pool: Required<Service['operations']>;

beforeEach(async () => {
  folder = await mkdtemp(join(tmpdir(), 'quelix-launch-'));
  const context = {
    notify: vi.fn(),
    log: { warn: vi.fn(), error: vi.fn() },
    folders: { browserPool: join(folder, 'list'), profiles: folder },
  };
  const service = createBrowserPool(context as unknown as ServiceContext, {
    ownPort: () => null,
    programs,
    account: () => null,
  });
  pool = service.operations as typeof pool;
});
afterEach(async () => {
  vi.useRealTimers();
  vi.restoreAllMocks();
  await rm(folder, { recursive: true, force: true, maxRetries: 10 });
});

async function useBrowser(script: string): Promise<void> {
  const path = join(folder, 'browser');
  await writeFile(path, `#!/bin/sh\n${script}\n`);
  await chmod(path, 0o755);
  programs.browser = path;
}

test.skipIf(process.platform === 'win32')(
  'browsers start side by side, each on its own port, and close',
  async () => {
    // Without a window, so that none flashes up on a developer's screen.
    await useBrowser(`exec "${findBrowser()}" --headless "$@"`);
    const launched = await Promise.all([
      pool['launch-cdp-browser'](),
      pool['launch-cdp-browser'](),
    ]);
    const list = await pool['get-cdp-browsers']();
    expect(new Set(list.map(({ port }) => port)).size).toBe(2);
    for (const answer of launched) {
      if (!answer.success) throw new Error(answer.error);
      const { port, data } = answer;
      const entry = list.find((browser) => browser.port === port);
      expect(entry).toMatchObject({ isExternal: false, name: `Launched Browser (${port})` });
      expect(data).toHaveProperty('webSocketDebuggerUrl');
      await pool['remove-cdp-browser'](entry?.id ?? '');
      await vi.waitFor(() =>
        expect(fetch(`http://127.0.0.1:${port}/json/version`)).rejects.toThrow(),
      );
    }
  },
);

test.skipIf(process.platform === 'win32')(
  'cookies that the user deletes also leave a browser that is open',
  async () => {
    await useBrowser(`exec "${findBrowser()}" --headless "$@"`);
    const saved = join(folder, 'cookies.json');
    const cookie = { name: 'user', value: 'ann', path: '/', expires: Date.now() / 1000 + 9999 };
    const ofSites = ['shop.test', 'news.test'].map((domain) => ({ ...cookie, domain }));
    programs.cookies = saved;
    await writeFile(cookiesOf(saved, null), JSON.stringify(ofSites));
    const launched = await pool['launch-cdp-browser']();
    if (!launched.success) throw new Error(launched.error);
    const browser = await connect({ browserURL: `http://127.0.0.1:${launched.port}` });
    const domains = async () => (await browser.cookies()).map(({ domain }) => domain).sort();
    expect(await domains()).toEqual(['news.test', 'shop.test']);
    await noteDeletion(cookiesOf(saved, null), 'shop.test');
    await expect.poll(domains).toEqual(['news.test']);
    await browser.disconnect();
    for (const { id } of await pool['get-cdp-browsers']()) await pool['remove-cdp-browser'](id);
  },
);

test.skipIf(process.platform === 'win32')('a browser ends with its last page', async () => {
  // Like macOS, a headless browser goes on without pages.
  await useBrowser(`exec "${findBrowser()}" --headless "$@"`);
  const launched = await pool['launch-cdp-browser']();
  if (!launched.success) throw new Error(launched.error);
  const address = `http://127.0.0.1:${launched.port}`;
  const browser = await connect({ browserURL: address });
  const [first] = await browser.pages();
  const second = await browser.newPage();
  await first?.close();
  expect(await second.evaluate('1')).toBe(1);
  await second.close();
  await vi.waitFor(() => expect(fetch(`${address}/json/version`)).rejects.toThrow());
});

test.skipIf(process.platform === 'win32')('a browser that stays silent is ended', async () => {
  const marker = join(folder, 'process');
  await useBrowser(`echo $$ > '${marker}'; exec sleep 60`);
  // Another program may have taken the port, and answer there.
  vi.spyOn(globalThis, 'fetch').mockRejectedValue(new Error('Nobody listens'));
  const launching = pool['launch-cdp-browser']();
  const processId = await vi.waitFor(async () => {
    const text = await readFile(marker, 'utf8');
    expect(text).toMatch(/\n$/);
    return Number(text);
  });
  vi.useFakeTimers({ toFake: ['Date'], now: Date.now() + 30_000 });
  expect(await launching).toEqual({
    success: false,
    error: expect.stringMatching(/^The browser did not answer on port 92\d\d$/),
  });
  // In containers that start `npm` first, nobody clears away what has ended ("Z").
  const listProcesses = () => execFileSync('ps', ['-eo', 'pid=,stat='], { encoding: 'utf8' });
  await expect.poll(listProcesses).not.toMatch(new RegExp(`^ *${processId} +[^Z]`, 'm'));
  expect(await pool['get-cdp-browsers']()).toEqual([]);
});

test('nothing is started if this computer has no browser', async () => {
  programs.browser = null;
  expect(await pool['launch-cdp-browser']()).toEqual({
    success: false,
    error: 'No Chromium browser was found on this computer',
  });
});
