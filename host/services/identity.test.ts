import { mkdtemp, readdir, readFile, rm, stat, writeFile } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterEach, beforeEach, expect, test } from 'vitest';
import { createIdentity } from './identity.ts';
import type { ServiceContext } from './service.ts';

const LEGACY = 'desk_0123456789abcdef';
const GENERATED = /^desk_[0-9a-f]{32}$/;

let folder: string;
let file: string;

beforeEach(async () => {
  folder = await mkdtemp(join(tmpdir(), 'quelix-identity-'));
  file = join(folder, 'user-data', 'id');
});
afterEach(() => rm(folder, { recursive: true }));

/** A freshly started host. */
function startHost() {
  const folders = { desktopInstanceId: file } as ServiceContext['folders'];
  const { operations } = createIdentity({ folders });
  return async (legacyId?: string) => operations['get-desktop-instance-id']?.(legacyId);
}

test('an installation always keeps its id', async () => {
  const getId = startHost();
  const id = await getId();
  expect(id).toMatch(GENERATED);
  expect(await getId(LEGACY)).toBe(id);
  expect(await startHost()(LEGACY)).toBe(id);
  if (process.platform !== 'win32') expect((await stat(file)).mode & 0o777).toBe(0o600);
});

test.each([
  [LEGACY, LEGACY],
  ['desk_short', expect.stringMatching(GENERATED)],
  ['../../elsewhere_0123456789', expect.stringMatching(GENERATED)],
])('with the former id %s it becomes %s', async (legacyId, id) => {
  expect(await startHost()(legacyId)).toEqual(id);
});

test('simultaneous writers agree on one id', async () => {
  const ids = await Promise.all(Array.from({ length: 10 }, () => startHost()()));
  expect(new Set(ids).size).toBe(1);
  expect(await readdir(join(folder, 'user-data'))).toEqual(['id']);
});

test('a damaged file is reported, not replaced', async () => {
  await startHost()();
  await writeFile(file, 'desk_');
  const getId = startHost();
  await expect(getId(LEGACY)).rejects.toThrow('Desktop instance identity file is invalid');
  expect(await readFile(file, 'utf8')).toBe('desk_');
  // Once the user repairs the file, it works without a restart.
  await writeFile(file, LEGACY);
  expect(await getId()).toBe(LEGACY);
});
