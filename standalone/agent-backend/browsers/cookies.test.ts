import { mkdtemp, readdir, readFile, rm, writeFile } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { dirname, join } from 'node:path';
import { Hono } from 'hono';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { catchUpOnDeletions } from '#browsers/deleted-cookies.ts';
import { addRoutes } from '../../http/routes.ts';
import { findAccount } from '../account.ts';
import { LoginBrowsers } from './login-browser.ts';
import { cookieRoutes } from './routes.ts';

let folder: string;
let file: string;
let app: Hono;
beforeEach(async () => {
  folder = await mkdtemp(join(tmpdir(), 'quelix-cookies-'));
  file = join(folder, 'cookies-account-7.json');
  app = new Hono();
  const programs = { browser: null, launcher: '', cookies: join(folder, 'cookies.json') };
  const browsers = new LoginBrowsers(programs, folder);
  addRoutes(app, findAccount, cookieRoutes(browsers));
});
afterEach(() => rm(folder, { recursive: true }));

async function send(method: string, path: string, account = '7') {
  return (await app.request(path, { method, headers: { 'X-User-ID': account } })).json();
}

test('simultaneous deletions remove all of their domains, and other accounts have their own', async () => {
  const domains = ['.shop.test', 'www.shop.test', '.news.test'];
  await writeFile(file, JSON.stringify(domains.map((domain) => ({ domain }))));
  const gone = domains.slice(0, 2).map((domain) => send('DELETE', `/browser/cookies/${domain}`));
  expect(await Promise.all(gone)).toEqual([{ success: true }, { success: true }]);
  expect(await send('GET', '/browser/cookies')).toEqual({
    success: true,
    domains: [{ domain: '.news.test', cookie_count: 1 }],
  });
  expect(await send('GET', '/browser/cookies', '8')).toEqual({ success: true, domains: [] });
  const told = vi.fn();
  await catchUpOnDeletions(file, folder, async (isDeleted) => {
    told(['shop.test', 'pay.www.shop.test', 'bishop.test', '.news.test'].map(isDeleted));
  });
  expect(told.mock.calls).toEqual([[[true, true, false, false]]]);
});

test("a damaged file counts as empty, and its secrets don't get into the log", async () => {
  const log = vi.spyOn(console, 'error').mockReturnValue();
  await writeFile(file, '[{"value":"secret"');
  expect(await send('GET', '/browser/cookies')).toEqual({ success: true, domains: [] });
  expect(log.mock.calls.join()).not.toContain('secret');
  const copies = async () =>
    (await readdir(dirname(file))).filter((name) => name.includes('.damaged-'));
  expect(await copies()).toHaveLength(1);
  await send('DELETE', '/browser/cookies');
  expect(await readFile(file, 'utf8')).toBe('[]');
  expect(await copies()).toEqual([]);
});

test("a browser that can't be opened is reported as a failure", async () => {
  const refused = { success: false, error: 'No Chromium browser was found on this computer' };
  expect(await send('POST', '/browser/login')).toEqual(refused);
  expect(await send('GET', '/browser/status')).toEqual({ is_open: false });
});
