import { mkdir, mkdtemp, readdir, readFile, rm, writeFile } from 'node:fs/promises';
import { createServer } from 'node:http';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterEach, beforeEach, expect, test } from 'vitest';
import { listenOnLoopback } from '#loopback/listen.ts';
import { claimCookies, claimProfiles, cookiesOf, profilesOf } from './account-places.ts';

let folder: string;
beforeEach(async () => {
  folder = await mkdtemp(join(tmpdir(), 'quelix-places-'));
});
afterEach(() => rm(folder, { recursive: true }));

test('what was there before accounts were told apart belongs to the first one alone', async () => {
  const running = createServer((_request, response) => response.end('{}'));
  const profiles = ['automation', 'pool-1', 'preview'];
  const busy = `pool-${await listenOnLoopback(running)}`;
  for (const name of ['window', busy, ...profiles]) await mkdir(join(folder, name));
  const cookies = join(folder, 'window', 'cookies.json');
  await writeFile(cookies, 'saved');

  await claimProfiles(folder, '7');
  await claimCookies(cookies, '7');
  expect(await readdir(profilesOf(folder, '7'))).toEqual(profiles);
  expect(await readFile(cookiesOf(cookies, '7'), 'utf8')).toBe('saved');

  // An earlier version may have been used in between.
  await writeFile(cookies, 'newer');
  running.close();
  running.closeAllConnections();
  await claimProfiles(folder, '8');
  await claimCookies(cookies, '8');
  await expect(readdir(profilesOf(folder, '8'))).rejects.toThrow('ENOENT');
  await expect(readFile(cookiesOf(cookies, '8'))).rejects.toThrow('ENOENT');

  await claimProfiles(folder, '7');
  await claimCookies(cookies, '7');
  expect(await readdir(profilesOf(folder, '7'))).toContain(busy);
  expect(await readFile(cookiesOf(cookies, '7'), 'utf8')).toBe('saved');
});

test('whoever asks first is the first, even if others ask at the same time', async () => {
  const file = join(folder, 'cookies.json');
  await writeFile(file, '[]');
  const accounts = Array.from({ length: 20 }, (_, index) => String(index));
  await Promise.all(accounts.map((account) => claimCookies(file, account)));
  expect(await readdir(folder)).toContain('cookies-account-0.json');
});
