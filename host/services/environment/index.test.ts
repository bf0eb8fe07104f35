/*
 * Calls the operations of createEnvironment on files in a temporary home folder. A change goes to
 * the user's file first and then to the global one, and several tests depend on that order. To
 * make a file unreadable, they put a folder in its place. The log functions are mocks, so that the
 * tests can check what is reported and what must stay out of the log.
 */
import { mkdir, mkdtemp, readFile, rm, stat, writeFile } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { findFolders } from '#host/folders.ts';
import type { Service, ServiceContext } from '../service.ts';
import { createEnvironment, readEnvValue } from './index.ts';

const EMAIL = 'ann.b@example.org';

let home: string;
let userFile: string;
let globalFile: string;
let log: Record<'info' | 'warn' | 'error', ReturnType<typeof vi.fn>>;
let environment: Required<Service['operations']>;

beforeEach(async () => {
  home = await mkdtemp(join(tmpdir(), 'quelix-environment-'));
  const folders = findFolders({ platform: 'linux', env: {}, home });
  userFile = folders.userEnv(EMAIL);
  globalFile = folders.globalEnv;
  log = { info: vi.fn(), warn: vi.fn(), error: vi.fn() };
  const template = join(home, 'template');
  await writeFile(template, '# Yours\n');
  // The cast is needed because the context has only the two members that createEnvironment takes
  // from it.
  const context = { folders, log } as unknown as ServiceContext;
  environment = createEnvironment(context, { template }).operations as typeof environment;
});
afterEach(() => rm(home, { recursive: true }));

test("a user's file is created once, and only that user can read it", async () => {
  expect(await environment['get-env-path'](EMAIL)).toBe(userFile);
  expect(await readFile(userFile, 'utf8')).toBe('# Yours\n');
  // The mask removes the file type bits: 0o100600 becomes 0o600.
  expect((await stat(userFile)).mode & 0o777).toBe(0o600);
  await writeFile(userFile, 'MINE=1');
  await environment['get-env-path'](EMAIL);
  expect(await readFile(userFile, 'utf8')).toBe('MINE=1');
});

test('simultaneous changes are all kept, in both files', async () => {
  const keys = Array.from({ length: 20 }, (_, index) => `KEY_${index}`);
  // Each change reads and rewrites a whole file. Without turns, changes made at once would start
  // from the same text and overwrite one another.
  await Promise.all(keys.map((key) => environment['env-write'](EMAIL, { key, value: 'on' })));
  await Promise.all(keys.slice(1).map((key) => environment['env-remove'](EMAIL, key)));
  for (const file of [userFile, globalFile]) {
    const values = await Promise.all(keys.map((key) => readEnvValue(file, key)));
    // KEY_0 is the one key that isn't removed, so 'on' is followed by 19 nulls.
    expect(values).toEqual(['on', ...keys.slice(1).map(() => null)]);
  }
  expect(await readFile(userFile, 'utf8')).toMatch(/^# Yours\n/);
});

// A line break in a value would begin a line of its own, so the fourth case would set PATH as
// well.
test.each([
  [{ key: 'A-B', value: '1' }, 'Invalid environment key'],
  [{ key: '', value: '1' }, 'Invalid environment key'],
  [{ key: 'A\nB', value: '1' }, 'Invalid environment key'],
  [{ key: 'A', value: '1\nPATH=/evil' }, 'Invalid environment value'],
  [{ key: 'A', value: '1\r' }, 'Invalid environment value'],
])('%j is refused', async (entry, message) => {
  await expect(environment['env-write'](EMAIL, entry)).rejects.toThrow(message);
  // Both checks come before the user's file is read, so a refused entry doesn't even create it.
  await expect(stat(userFile)).rejects.toThrow('ENOENT');
});

test('an unreadable file is left alone, and later changes still work', async () => {
  await mkdir(userFile, { recursive: true });
  // EISDIR isn't the same as a missing file, so the template isn't written. The error also ends
  // the change before it reaches the global file.
  await expect(environment['env-write'](EMAIL, { key: 'A', value: '1' })).rejects.toThrow('EISDIR');
  expect(await readEnvValue(globalFile, 'A')).toBe(null);
  await rm(userFile, { recursive: true });
  // The failed change must not block the turns of those after it.
  expect(await environment['env-write'](EMAIL, { key: 'A', value: '1' })).toEqual({
    success: true,
  });
});

test('an unreadable global file only matters for values that are only stored there', async () => {
  await mkdir(globalFile, { recursive: true });
  expect(await environment['env-write'](EMAIL, { key: 'A', value: 'hidden' })).toEqual({
    success: true,
  });
  expect(await environment['env-remove'](EMAIL, 'A')).toEqual({ success: true });
  for (const key of ['HTTP_PROXY', 'HTTPS_PROXY']) {
    // The proxy is read from the global file alone, so here the error reaches the caller. By then
    // the user's file has already been changed.
    await expect(environment['env-write'](EMAIL, { key, value: 'http://a' })).rejects.toThrow();
    await expect(environment['env-remove'](EMAIL, key)).rejects.toThrow();
  }
  const logged = log.error.mock.calls.flat().join('\n');
  // The dot doesn't match a line break, so the two messages must be on consecutive lines.
  expect(logged).toMatch(/global env-write error: .*\n.*global env-remove error: /);
  expect(logged).not.toContain('hidden');
});

test('the page can read the global proxy, and nothing else', async () => {
  // The quotes are stored as given and only removed on reading.
  await environment['env-write'](EMAIL, { key: 'HTTPS_PROXY', value: '"http://proxy:1"' });
  await environment['env-write'](EMAIL, { key: 'TOKEN', value: 'secret' });
  expect(await environment['read-global-env']('HTTPS_PROXY')).toEqual({ value: 'http://proxy:1' });
  expect(await environment['read-global-env']('HTTP_PROXY')).toEqual({ value: null });
  // TOKEN is in the global file, but the key is checked before any reading. To the caller, a
  // refused key looks like an unset one; only the log tells them apart.
  expect(await environment['read-global-env']('TOKEN')).toEqual({ value: null });
  expect(log.warn).toHaveBeenCalledWith('[ENV] Blocked read of disallowed global env key: TOKEN');
});
