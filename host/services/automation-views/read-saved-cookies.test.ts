import { mkdtemp, rm } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterEach, beforeEach, expect, test } from 'vitest';
import { writeWholeFile } from '#disk/whole-file.ts';
import { readSavedCookies } from './read-saved-cookies.ts';

let home: string;
beforeEach(async () => {
  home = await mkdtemp(join(tmpdir(), 'quelix-cookies-'));
});
afterEach(() => rm(home, { recursive: true }));

const cookie = { name: 'session', value: 'secret', domain: 'shop.example', path: '/', expires: -1 };

test.each([
  { file: null, cookies: [], warnings: 0 },
  { file: JSON.stringify([cookie, { name: 'no value' }, null]), cookies: [cookie], warnings: 0 },
  { file: `[${JSON.stringify(cookie)}`, cookies: [], warnings: 1 },
  { file: '{}', cookies: [], warnings: 1 },
])('the file $file gives $cookies.length cookies', async ({ file, cookies, warnings }) => {
  const place = join(home, 'cookies.json');
  if (file !== null) await writeWholeFile(place, file);
  const logged: string[] = [];
  const write = (text: string) => void logged.push(text);

  const log = { info: write, warn: write, error: write };
  expect(await readSavedCookies(place, log)).toEqual(cookies);
  expect(logged).toHaveLength(warnings);
  expect(logged.join()).not.toContain('secret');
});
