import { mkdtemp, readdir, readFile, rm, stat } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterEach, beforeEach, expect, test } from 'vitest';
import { pack } from '#documents/testing.ts';
import { Skills } from './skills.ts';

const TEA = '---\nname: Tea\ndescription: Makes tea\n---\nBoil water';

let folder: string;
let skills: Skills;
beforeEach(async () => {
  folder = await mkdtemp(join(tmpdir(), 'quelix-skills-'));
  skills = new Skills(folder);
});
afterEach(() => rm(folder, { recursive: true }));

/** Changes the size of the first file in the archive's directory. */
function claimSize(archive: Buffer, size: number): Buffer {
  archive.writeUInt32LE(size, archive.indexOf('PK\x01\x02') + 24);
  return archive;
}

function claimFiles(archive: Buffer, count: number): Buffer {
  archive.writeUInt16LE(count, archive.lastIndexOf('PK\x05\x06') + 10);
  return archive;
}

test('an imported skill has exactly the files of its folder', async () => {
  const picture = Buffer.from([0x89, 0x50, 0, 0xff, 0x0d, 0x0a]);
  const files = {
    'pack-main/README.md': 'Not a skill',
    'pack-main/skills/tea/SKILL.md': TEA,
    'pack-main/skills/tea/scripts/brew.sh': '#!/bin/sh\r\necho hot\n',
    'pack-main/skills/tea/pots/Kännchen.png': picture,
    'pack-main/skills/tea/examples/SKILL.md': TEA.replace('Tea', 'An example'),
    'pack-main/skills/coffee/skill.md': TEA.replace('Tea', 'Coffee'),
  };
  const modes = { 'pack-main/skills/tea/scripts/brew.sh': 0o100755 };
  expect(await skills.import(await pack(files, modes), null)).toEqual({ success: true });

  const names = (await skills.all()).map(({ name, skillDirName }) => [skillDirName, name]);
  expect(names.sort()).toEqual([
    ['coffee', 'Coffee'],
    ['tea', 'Tea'],
  ]);
  expect(await skills.read('coffee')).toContain('Coffee');
  const paths = (await skills.files('tea')).map(({ path }) => path);
  expect(paths).toHaveLength(4);
  for (const path of paths) {
    const original = files[`pack-main/skills/tea/${path}` as keyof typeof files];
    const found = await readFile(await skills.findFile('tea', path));
    expect(found.equals(Buffer.from(original)), path).toBe(true);
  }
  if (process.platform !== 'win32') {
    expect((await stat(join(folder, 'tea/scripts/brew.sh'))).mode & 0o100).toBe(0o100);
  }
});

test.each<[string, () => Promise<Buffer>, RegExp]>([
  ['text', async () => Buffer.from(TEA), /no ZIP archive/],
  [
    'an archive cut short',
    async () => (await pack({ 'tea/SKILL.md': TEA })).subarray(0, -9),
    /no ZIP archive/,
  ],
  [
    'a path that leads out',
    async () => {
      const archive = await pack({ 'tea/SKILL.md': TEA, 'xx/SKILL.md': TEA });
      return Buffer.from(archive.toString('latin1').replaceAll('xx/', '../'), 'latin1');
    },
    /relative path/,
  ],
  [
    'a link',
    () => pack({ 'tea/SKILL.md': TEA, 'tea/keys': '/etc' }, { 'tea/keys': 0o120777 }),
    /link: tea\/keys/,
  ],
  ['a bomb', async () => claimSize(await pack({ 'tea/SKILL.md': TEA }), 2 ** 31), /200 MB/],
  [
    'a bomb that hides its size',
    async () => claimSize(await pack({ 'tea/big': 'x'.repeat(1e6), 'tea/SKILL.md': TEA }), 1),
    /too many bytes/,
  ],
  [
    'a flood of files',
    async () => claimFiles(await pack({ 'tea/SKILL.md': TEA }), 60_000),
    /more than 10,000 files/,
  ],
  [
    'names that differ in case only',
    () => pack({ 'tea/SKILL.md': TEA, 'tea/a.md': '1', 'tea/A.md': '2' }),
    /tell these two names apart: tea\/a.md and tea\/A.md/,
  ],
  [
    'two skills of one name',
    () => pack({ 'a/tea/SKILL.md': TEA, 'b/Tea/SKILL.md': TEA }),
    /tell these two names apart/,
  ],
])('%s is refused with a reason, and changes nothing', async (_, make, reason) => {
  await skills.write('tea', TEA);
  const before = await readdir(folder, { recursive: true });
  const outcome = await skills.import(await make(), ['tea']).then(
    ({ error }) => error,
    ({ message }) => message,
  );
  expect(outcome).toMatch(reason);
  expect(await readdir(folder, { recursive: true })).toEqual(before);
  expect(await skills.read('tea')).toBe(TEA);
});
