/*
 * Compares the line changes of the diff view in a browser with those of the git command for the
 * same texts. Both are brought to the form [old start, old count, new start, new count] first. A
 * last test checks how large numbers in JSON are compared.
 */
import { execFileSync } from 'node:child_process';
import { mkdtempSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import type { Page } from 'puppeteer-core';
import { afterAll, beforeAll, expect, test } from 'vitest';
import { type Screen, startScreen } from '#page/testing/screen.ts';
import type { ReviewSides } from './review-file.ts';
import type * as Tested from './source-in-browser.ts';

/**
 * Exists just inside the browser page; here it gives types to the functions passed to evaluate.
 */
declare const tested: typeof Tested;

let screen: Screen;
let page: Page;
const folder = mkdtempSync(join(tmpdir(), 'quelix-diff-'));

beforeAll(async () => {
  screen = await startScreen('files/review/source-in-browser.ts');
  page = await screen.open();
});
afterAll(async () => {
  await screen.close();
  rmSync(folder, { recursive: true });
});

const lines = (...numbers: (number | string)[]) => `${numbers.join('\n')}\n`;
/**
 * In the last case every ninth line changes, at the indexes 0, 9 and so on up to 198, which makes
 * 23 separate places.
 */
const many = Array.from({ length: 200 }, (_, index) => `line ${index}`);

test.each<[string, string, string]>([
  [
    'changed, added and removed lines',
    lines(1, 2, 3, 4, 5, 6, 7),
    lines(1, 'two', 3, 4, 'new', 5, 7),
  ],
  ['spaces at the ends of lines', lines('a', 'b', 'c'), lines('a', 'b  ', 'c')],
  ['indentation', lines('a', '  b', 'c'), lines('a', '\tb', 'c')],
  ['other line endings', 'a\r\nb\r\nc\r\n', 'a\nb\nc\n'],
  ['the line ending of one line', 'a\r\nb\r\nc\r\n', 'a\r\nb\nc\r\n'],
  ['carriage returns within lines', '10%\r20%\nend\n', '10%\r30%\nend\n'],
  ['many places', lines(...many), lines(...many.map((line, at) => (at % 9 ? line : `${line}!`)))],
])('shows %s where Git does', async (_, original, modified) => {
  const shown = await page.evaluate((sides) => tested.shownChanges(sides), { original, modified });
  expect(shown).toEqual(gitChanges({ original, modified }));
  // Two empty lists would be equal too, so this makes sure that a change was seen.
  expect(shown).not.toEqual([]);
});

/**
 * The key order of the sides sets the order of the paths, so original must come first to be the
 * old side.
 */
function gitChanges(sides: ReviewSides): number[][] {
  const paths = Object.entries(sides).map(([side, text]) => {
    writeFileSync(join(folder, side), text);
    return side;
  });
  // It ends with 1 when there are differences.
  const output = execFileSync(
    'sh',
    ['-c', `git -c core.autocrlf=false diff --no-index -U0 ${paths.join(' ')} || true`],
    { cwd: folder, encoding: 'utf8' },
  );
  // Git leaves out a count of 1: "@@ -2 +2 @@" gives [2, 1, 2, 1], and "@@ -4,0 +5 @@" gives [4,
  // 0, 5, 1].
  return [...output.matchAll(/^@@ -(\d+)(?:,(\d+))? \+(\d+)(?:,(\d+))? @@/gm)].map(
    ([, oldStart, oldCount = 1, newStart, newCount = 1]) =>
      [oldStart, oldCount, newStart, newCount].map(Number),
  );
}

test('large whole numbers in JSON are compared digit by digit', async () => {
  const rows = await page.evaluate(() =>
    tested.compareJson('{"id": 9007199254740993}', '{"id": 9007199254740992}'),
  );
  // Above 2^53 a JavaScript number can't hold the first id, which would round to the second and
  // hide the change.
  expect(rows).toEqual([{ path: '$.id', before: '9007199254740993', after: '9007199254740992' }]);
});
