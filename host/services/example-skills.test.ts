/*
 * Runs seedExampleSkills against a temporary folder and checks what it leaves there. The setup
 * binds `seed` to a fresh target before each test, so a test only chooses the source. One test
 * seeds around a skill that the user already has, the other from a source that doesn't exist.
 */
import { mkdir, mkdtemp, readdir, readFile, rm, writeFile } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { seedExampleSkills } from './example-skills.ts';
import type { ServiceContext } from './service.ts';

const SHIPPED = join(import.meta.dirname, '../../resources/example-skills');

let skills: string;
let seed: (source: string) => Promise<void>;
const error = vi.fn();

beforeEach(async () => {
  // This folder doesn't exist yet, so seeding has to create it unless the test does. Its parent is
  // what gets removed afterwards.
  skills = join(await mkdtemp(join(tmpdir(), 'quelix-skills-')), 'skills');
  const context = { folders: { skills }, log: { error } } as unknown as ServiceContext;
  seed = (source) => seedExampleSkills(context, source);
});
afterEach(() => rm(join(skills, '..'), { recursive: true }));

test('the user gets all examples, and existing skills are kept', async () => {
  await mkdir(join(skills, 'docx'), { recursive: true });
  await writeFile(join(skills, 'docx', 'SKILL.md'), 'mine');
  await seed(SHIPPED);
  expect(await readdir(skills)).toEqual(await readdir(SHIPPED));
  // The shipped files must not be merged into the user's folder either.
  expect(await readdir(join(skills, 'docx'))).toEqual(['SKILL.md']);
  expect(await readFile(join(skills, 'docx', 'SKILL.md'), 'utf8')).toBe('mine');
  for (const name of (await readdir(skills)).filter((name) => name !== 'docx')) {
    const text = await readFile(join(skills, name, 'SKILL.md'), 'utf8');
    expect(text).toMatch(new RegExp(`^---\nname: ${name}\ndescription: .+\nexample: true\n---\n`));
  }
});

test('missing examples are logged and cause no failure', async () => {
  await seed(join(skills, 'nowhere'));
  expect(error).toHaveBeenCalledWith(expect.stringContaining('[SKILLS]'));
});
