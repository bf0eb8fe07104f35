import { cp, mkdtemp, readdir, readFile, rm, stat } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import type { AccountId } from '#api/user.ts';
import { Records } from '#disk/records.ts';
import { writeWholeFile } from '#disk/whole-file.ts';
import { pack } from '#documents/testing.ts';
import { SkillFolders } from './skill-folders.ts';
import { Skills } from './skills.ts';

const TEA = '---\nname: Tea\ndescription: Makes tea\n---\nBoil water';

let home: string;
let folder: string;
let records: Records;
let skills: Skills;
beforeEach(async () => {
  home = await mkdtemp(join(tmpdir(), 'quelix-skills-'));
  folder = join(home, 'skills');
  records = new Records(join(home, 'records'));
  skills = skillsOf('1');
});
afterEach(async () => {
  records.close();
  await rm(home, { recursive: true });
});

function skillsOf(account: AccountId): Skills {
  return new Skills(new SkillFolders(folder, records.table('skill_owners'), account));
}

/** The folders of the skills that an account sees, and what is in them. */
async function seenBy(account: AccountId): Promise<Record<string, string>> {
  const all = await skillsOf(account).all();
  const texts = all.map(async ({ path, skillDirName }) => [
    skillDirName,
    (await readFile(path, 'utf8')).split('\n').at(-1),
  ]);
  return Object.fromEntries(await Promise.all(texts));
}

const skill = (body: string, more = '') =>
  `---\nname: Some\ndescription: Skill\n${more}---\n${body}`;
const putByHand = (name: string, text: string) =>
  writeWholeFile(join(folder, name, 'SKILL.md'), text);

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
    'pack-main/more-skills': 'skills',
    'pack-main/.other-program/skills/tea/SKILL.md': TEA,
    'pack-main/.other-program/skills/tea/examples/SKILL.md': TEA.replace('Tea', 'An example'),
    'pack-main/skills/tea/.DS_Store': picture,
    '__MACOSX/pack-main/skills/tea/._SKILL.md': picture,
    'pack-main/skills/tea/scripts/brew.sh': '#!/bin/sh\r\necho hot\n',
    'pack-main/skills/tea/pots/Kännchen.png': picture,
    'pack-main/skills/tea/examples/SKILL.md': TEA.replace('Tea', 'An example'),
    // Wherever it stands in the archive.
    'pack-main/skills/tea/SKILL.md': TEA,
    'pack-main/skills/coffee/skill.md': TEA.replace('Tea', 'Coffee'),
  };
  const modes = {
    'pack-main/skills/tea/scripts/brew.sh': 0o100755,
    // A link that no skill needs.
    'pack-main/more-skills': 0o120777,
  };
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
    'a path of 30,000 folders',
    () => pack({ 'tea/SKILL.md': TEA, [`${'a/'.repeat(30_000)}b.md`]: '' }),
    /Not every computer allows this name/,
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

test('an archive asks for the skill whose name it has, wherever that is', async () => {
  await skills.write('green', TEA);
  const utf16 = Buffer.from(`\uFEFF${TEA} for ten minutes`, 'utf16le');
  const archive = await pack({ 'tea/SKILL.md': utf16 });
  const conflicts = [{ folderName: 'green', skillName: 'Tea' }];
  expect(await skills.import(archive, null)).toEqual({ success: false, conflicts });
  expect(await skills.import(archive, ['green'])).toEqual({ success: true });
  expect(await seenBy('1')).toEqual({ green: 'Boil water for ten minutes' });
});

test('an archive never replaces a skill of another name, and adds nothing twice', async () => {
  await skills.write('invoices', skill('Mine'));
  await skills.write('tea', TEA);
  await skills.write('tea-again', TEA);
  const archive = await pack({
    'invoices/SKILL.md': `${TEA.replace('Tea', 'Weather')} outside`,
    // What the second tea is called where skills are listed.
    'best/SKILL.md': `${TEA.replace('Tea', 'Tea 2')} twice`,
    'a/SKILL.md': `${TEA} white`,
    'green/SKILL.md': `${TEA} green`,
    'black/SKILL.md': `${TEA} black`,
  });
  const { conflicts } = await skills.import(archive, null);
  expect(conflicts?.map(({ folderName }) => folderName)).toEqual(['tea', 'tea-again']);
  expect(await skills.import(archive, ['tea'])).toEqual({ success: true });
  expect(await seenBy('1')).toEqual({
    invoices: 'Mine',
    'invoices-2': 'Boil water outside',
    best: 'Boil water twice',
    tea: 'Boil water white',
    'tea-again': 'Boil water',
    black: 'Boil water black',
  });
});

test('a skill with a comma in its name can be replaced', async () => {
  await skills.write('Tea,-cake', TEA);
  const archive = await pack({ 'Tea, cake/SKILL.md': `${TEA} twice` });
  // As the page sends it.
  expect(await skills.import(archive, 'Tea,-cake'.split(','))).toEqual({ success: true });
  expect(await seenBy('1')).toEqual({ 'Tea,-cake': 'Boil water twice' });
});

test('only Windows refuses an archive with names that it reserves', async () => {
  const archive = await pack({ 'tea/SKILL.md': TEA, 'tea/NUL.txt': '' });
  vi.spyOn(process, 'platform', 'get').mockReturnValue('win32');
  await expect(skills.import(archive, null)).rejects.toThrow('tea/NUL.txt');
  vi.restoreAllMocks();
  expect(await skills.import(archive, null)).toEqual({ success: true });
});

test('files keep their names in an archive made on a Mac', async () => {
  const name = 'Kännchen 茶.md';
  const archive = await pack({ 'tea/SKILL.md': TEA, [`tea/${name.normalize('NFD')}`]: 'Hot' });
  // It doesn't say that the names are in UTF-8.
  for (let at = 0; ; at++) {
    at = archive.indexOf('PK\x01\x02', at);
    if (at < 0) break;
    archive.writeUInt16LE(0, at + 8);
  }
  await skills.import(archive, null);
  expect((await skills.files('tea')).map(({ path }) => path)).toContain(name);
});

test('skills that were put beside each other can be told apart by their names', async () => {
  for (const name of ['a', 'b', 'c']) await putByHand(name, TEA);
  expect((await skills.all()).map(({ name }) => name)).toEqual(['Tea', 'Tea 2', 'Tea 3']);
});

test('what is in the folder belongs to the first account that is signed in then, but the examples to all', async () => {
  await putByHand('docx', skill('Example', 'example: true\n'));
  await putByHand('old', skill('Old'));
  expect(await seenBy(null)).toEqual({ docx: 'Example', old: 'Old' });
  expect(await seenBy('1')).toEqual({ docx: 'Example', old: 'Old' });
  await putByHand('new', skill('New'));
  expect(await seenBy('2')).toEqual({ docx: 'Example', new: 'New' });
  expect(await seenBy('1')).toEqual({ docx: 'Example', old: 'Old' });
  expect(await seenBy(null)).toEqual({ docx: 'Example' });

  // It makes room for another account's.
  await rm(join(folder, 'old'), { recursive: true });
  await seenBy('2');
  await cp(join(folder, 'new'), join(folder, 'old'), { recursive: true });
  expect(await seenBy('2')).toEqual({ docx: 'Example', new: 'New', old: 'New' });
});

test('two accounts can have skills of the same name, and neither reaches the other one', async () => {
  const [first, second] = [skillsOf('1'), skillsOf('2')];
  await first.write('invoices', skill('First'));
  // Some file systems don't tell the two names apart.
  await expect(second.read('Invoices')).rejects.toThrow('Skill not found');
  await expect(second.files('invoices')).rejects.toThrow('Skill not found');
  await expect(second.findFile('invoices', 'SKILL.md')).rejects.toThrow('Skill not found');
  await expect(second.remove('invoices')).rejects.toThrow('Skill not found');
  const archive = await pack({ 'invoices/SKILL.md': skill('Second', 'example: true\n') });
  expect(await second.import(archive, null)).toEqual({ success: true });
  expect(await second.import(archive, null)).toMatchObject({
    conflicts: [{ folderName: 'invoices' }],
  });
  expect([await seenBy('1'), await seenBy('2'), await seenBy('3')]).toEqual([
    { invoices: 'First' },
    { invoices: 'Second' },
    {},
  ]);

  await first.remove('invoices');
  await second.write('invoices', skill('Changed'));
  expect([await seenBy('1'), await seenBy('2')]).toEqual([{}, { invoices: 'Changed' }]);
});

test('an account can replace an example for itself, until it deletes its own skill', async () => {
  await putByHand('docx', skill('Example', 'example: true\n'));
  await writeWholeFile(join(folder, 'docx/fill.py'), '');
  await expect(skills.remove('docx')).rejects.toThrow('comes with Quelix');
  await skills.write('docx', skill('Mine'));
  expect((await skills.files('docx')).map(({ path }) => path).sort()).toEqual([
    'SKILL.md',
    'fill.py',
  ]);
  expect([await seenBy('1'), await seenBy('2')]).toEqual([{ docx: 'Mine' }, { docx: 'Example' }]);
  await skills.remove('docx');
  expect(await seenBy('1')).toEqual({ docx: 'Example' });
});
