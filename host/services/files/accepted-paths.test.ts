import { mkdir, mkdtemp, realpath, rename, rm, symlink, writeFile } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { dirname, join } from 'node:path';
import { beforeEach, expect, onTestFinished, test, vi } from 'vitest';
import { isOnForeignShare } from '#disk/inside.ts';
import { createAcceptedPaths } from './accepted-paths.ts';

const opening = vi.hoisted(() => ({ before: async () => {} }));
vi.mock('node:fs/promises', async (importOriginal) => {
  const files = await importOriginal<typeof import('node:fs/promises')>();
  const open: typeof files.open = async (...parameters) => {
    await opening.before();
    return files.open(...parameters);
  };
  return { ...files, open };
});

const FILES = {
  'work/a.txt': 'mine',
  'work/deep/b.txt': 'mine',
  'work/deep/..c.txt': 'mine',
  'work-secret/a.txt': 'secret',
  'outside/a.txt': 'secret',
  'outside/picked.txt': 'picked',
  'app/page.css': 'page',
};

let base: string;
let accepted: ReturnType<typeof createAcceptedPaths>;

beforeEach(async () => {
  base = await realpath(await mkdtemp(join(tmpdir(), 'paths-')));
  onTestFinished(() => rm(base, { recursive: true }));
  for (const [name, text] of Object.entries(FILES)) {
    await mkdir(dirname(join(base, name)), { recursive: true });
    await writeFile(join(base, name), text);
  }
  accepted = createAcceptedPaths({ appFolder: join(base, 'app') });
  await accepted.declareRoots([join(base, 'work')]);
});

async function read(path: string): Promise<string> {
  const { handle } = await accepted.open(path);
  try {
    return await handle.readFile('utf8');
  } finally {
    await handle.close();
  }
}

const outcome = (path: string) => read(path).catch((error) => error.reason ?? String(error));

test.each([
  ['work/a.txt', 'mine'],
  ['work/deep/../a.txt', 'mine'],
  ['work/deep/..c.txt', 'mine'],
  ['app/page.css', 'page'],
  ['outside/a.txt', 'outside'],
  ['work/../outside/a.txt', 'outside'],
  ['work-secret/a.txt', 'outside'],
  ['work/none.txt', 'missing'],
  ['work/a.txt/more', 'missing'],
  ['work/a.txt\0.png', 'missing'],
  ['work', 'no-file'],
])('%j gives "%s"', async (path, expected) => {
  expect(await outcome(`${base}/${path}`)).toBe(expected);
});

test.each([
  ['a file', 'outside/a.txt', 'work/link', 'outside'],
  ['a folder', 'outside', 'work/link/a.txt', 'outside'],
  ['a file inside', 'work/a.txt', 'work/link', 'mine'],
  ['a place that is gone', 'work/none', 'work/link', 'missing'],
  ['itself', 'work/link', 'work/link', 'missing'],
])('a link to %s is treated like its target', async (_, target, path, expected) => {
  await symlink(join(base, target), join(base, 'work/link'));
  expect(await outcome(join(base, path))).toBe(expected);
});

test('links into a root are followed, and a root can be a link itself', async () => {
  await symlink(join(base, 'work'), join(base, 'other'));
  expect(await outcome(join(base, 'other/a.txt'))).toBe('mine');
  await accepted.declareRoots([join(base, 'other')]);
  expect(await outcome(join(base, 'work/a.txt'))).toBe('mine');
});

test('replacing a folder with a link before the file is opened reveals nothing', async () => {
  opening.before = async () => {
    opening.before = async () => {};
    await rename(join(base, 'work/deep'), join(base, 'work/before'));
    await symlink(join(base, 'outside'), join(base, 'work/deep'));
  };
  await writeFile(join(base, 'outside/b.txt'), 'secret');
  expect(await outcome(join(base, 'work/deep/b.txt'))).toBe('outside');
});

test('a file that is replaced while it is being opened returns its new content', async () => {
  opening.before = async () => {
    opening.before = async () => {};
    await writeFile(join(base, 'work/new'), 'newer');
    await rename(join(base, 'work/new'), join(base, 'work/a.txt'));
  };
  expect(await outcome(join(base, 'work/a.txt'))).toBe('newer');
});

test('a name is found whether its letters such as "ü" are one character or two', async () => {
  const [one, two] = ['Räume/Übersicht', 'Räume/Übersicht'.normalize('NFD')];
  await mkdir(join(base, 'work', dirname(two)));
  await writeFile(join(base, 'work', two), 'mine');
  expect(await outcome(join(base, 'work', one))).toBe('mine');
  expect(await outcome(two)).toBe('mine');
  expect(await outcome(join(base, 'work/Räume/Ü'))).toBe('missing');
});

test('a relative path is looked for under each root', async () => {
  await accepted.declareRoots([join(base, 'app'), join(base, 'work')]);
  expect(await outcome('deep/b.txt')).toBe('mine');
  expect(await outcome('../outside/a.txt')).toBe('outside');
  await accepted.declareRoots([]);
  expect(await outcome('a.txt')).toBe('outside');
});

test("files and folders that the user picked are accepted, but not a folder's contents", async () => {
  await accepted.grant(join(base, 'outside/picked.txt'));
  expect(await outcome(join(base, 'outside/picked.txt'))).toBe('picked');
  await accepted.grant(join(base, 'outside'));
  expect(await accepted.find(join(base, 'outside'), ['granted'])).toBe(join(base, 'outside'));
  expect(await outcome(join(base, 'outside/a.txt'))).toBe('outside');
  await expect(accepted.find(join(base, 'outside/picked.txt'), ['roots'])).rejects.toThrow();
});

test.each([
  [['relative'], 'Local file preview roots must be absolute paths'],
  [['/none-of-this-name'], 'Local file preview roots must be directories'],
  [Array(5).fill('/'), 'Invalid local file preview roots'],
  [[1], 'Invalid local file preview roots'],
  ['/', 'Invalid local file preview roots'],
])('the roots %j are refused, and the previous ones stay', async (paths, message) => {
  await expect(accepted.declareRoots(paths)).rejects.toThrow(message);
  expect(await outcome(join(base, 'work/a.txt'))).toBe('mine');
});

test.each([
  ['\\\\evil\\share\\a.png', 'win32', true],
  ['//evil/share/a.png', 'win32', true],
  ['\\\\.\\pipe\\x', 'win32', true],
  ['//OWN/share/a.png', 'win32', false],
  ['C:\\work\\a.png', 'win32', false],
  ['//evil/share/a.png', 'linux', false],
] as const)('whether %s on %s is on a foreign server: %s', (path, platform, expected) => {
  expect(isOnForeignShare(path, ['C:\\work', '\\\\own\\share'], platform)).toBe(expected);
});
