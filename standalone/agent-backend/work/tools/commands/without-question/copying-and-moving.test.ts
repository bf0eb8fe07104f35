/*
 * Checks which commands are accepted as nothing but making folders and copying or moving plain
 * files to where nothing is yet. The cases share one folder that is filled once. No command is
 * run, since `arrangementOf` only predicts the new places, so no case changes what the next one
 * finds.
 */
import { mkdir, mkdtemp, realpath, rm, symlink, writeFile } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join, relative } from 'node:path';
import { afterAll, beforeAll, expect, test } from 'vitest';
import { arrangementOf } from './copying-and-moving.ts';

let folder: string;

beforeAll(async () => {
  // The predicted places lie under the real path of the folder. If the folder for temporary files
  // is reached through a link, relative paths would otherwise begin with `..`.
  folder = await realpath(await mkdtemp(join(tmpdir(), 'quelix-arranging-')));
  for (const name of ['bills', 'code/.git', 'tool']) {
    await mkdir(join(folder, name), { recursive: true });
  }
  for (const name of ['may.pdf', 'june.pdf', 'tea.md', '.env', 'bills/tea.md', 'tool/run.js']) {
    await writeFile(join(folder, name), '');
  }
  // Neither a plain file nor a folder, so copying all of `bills` is refused.
  await symlink('/etc/passwd', join(folder, 'bills', 'link'));
  await symlink('/etc', join(folder, 'out'));
});
afterAll(() => rm(folder, { recursive: true }));

test.skipIf(process.platform === 'win32').each<[string, string[] | null]>([
  ['mkdir -p a/b && ls a', ['a', 'a/b']],
  ['mkdir -p 2026 && mv *.pdf 2026/ && ls -la 2026', ['2026', '2026/june.pdf', '2026/may.pdf']],
  ['cd bills && mv tea.md ../milk.md', ['milk.md']],
  ['cp tea.md "green tea.md"', ['green tea.md']],
  ['mkdir bills', []],
  // It would replace a file, or one that an earlier part has made.
  ['mv tea.md may.pdf', null],
  ['mv tea.md bills', null],
  ['mkdir a; cp tea.md a/; cp bills/tea.md a', null],
  ['cp may.pdf x; cp june.pdf x', null],
  ['mv -f may.pdf x', null],
  ['cp -r bills/. code', null],
  // Something in them is hidden, leads elsewhere or steers programs.
  ['mv .env env.txt', null],
  ['cp tea.md .envrc', null],
  ['mv code project', null],
  ['cp -r bills copy', null],
  ['cp tea.md AGENTS.md', null],
  ['mv tool old', null],
  ['cp tea.md out/tea.md', null],
  ['cp /etc/passwd x', null],
  ['mkdir a && rm tea.md', null],
  ['mkdir a && git status', null],
])('%j makes %j in the folder, and nothing else', async (command, made) => {
  const arrangement = await arrangementOf(command, {
    folder,
    programFolders: Promise.resolve(['/usr/bin', '/bin']),
    programs: [{ connector: 'tea', place: join(folder, 'tool') }],
  });
  // A nested folder is noted before its parent, `a/b` before `a`, so the order is evened out by
  // sorting.
  const places = arrangement?.places.map((place) => relative(folder, place)).sort();
  expect(places ?? null).toEqual(made);
  if (arrangement) expect(arrangement.moves).toBe(/\bmv\b/.test(command));
});
