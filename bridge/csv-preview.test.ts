/*
 * Checks how separated text becomes a bounded preview: which separator is recognised, how rows of
 * uneven length are squared off, and where rows, columns and long cells are cut. Most cases report
 * the text as completely read, so `truncated` can then only come from the row or column limit; the
 * last case passes its own byte counts instead.
 */
import { expect, test } from 'vitest';
import { parseCsvPreview } from './csv-preview.ts';

/**
 * Both counts are the same number, so the comparison of bytes never marks the preview as
 * truncated, even where a character takes several bytes.
 */
const whole = (text: string) =>
  parseCsvPreview(text, { bytesRead: text.length, totalBytes: text.length });

test.each([
  ['a comma', 'name,note\nAnn,"x, ""y""\nz"\n\nBob\n'],
  ['a semicolon', 'name;note\r\nAnn;"x, ""y""\nz"\r\n\r\nBob;\r\n'],
  ['the character that the first line names', 'sep=|\r\nname|note\r\nAnn|"x, ""y""\nz"\r\nBob|'],
  ['a tab', 'name\tnote\nAnn\t"x, ""y""\nz"\nBob\t\n'],
])('columns separated by %s are recognised', async (_, text) => {
  expect(await whole(text)).toMatchObject({
    columns: ['name', 'note'],
    rows: [
      ['Ann', 'x, "y"\nz'],
      ['Bob', ''],
    ],
    truncated: false,
  });
});

test('values beyond the names of the columns get columns without a name', async () => {
  // Ann's row has six values, but the last one that isn't empty is the fourth, so the table is
  // four columns wide.
  expect(await whole('name\nAnn,7,,x,,\nBob,\n')).toMatchObject({
    columns: ['name', '', '', ''],
    rows: [
      ['Ann', '7', '', 'x'],
      ['Bob', '', '', ''],
    ],
  });
  expect(await whole(`name\n${'1,'.repeat(60)}1`)).toMatchObject({
    truncated: true,
    columns: { length: 50 },
  });
});

test('an empty file has neither columns nor rows', async () => {
  expect(await whole('')).toMatchObject({ columns: [], rows: [], truncated: false, bytesRead: 0 });
});

test('rows, columns and characters are limited', async () => {
  const rows = (count: number) => `a,b\n${'1,2\n'.repeat(count)}`;
  expect(await whole(rows(500))).toMatchObject({ truncated: false, rows: { length: 500 } });
  // An empty line after each row must not use up the row limit.
  const spaced = rows(500).replaceAll('\n', '\n\n');
  expect(await whole(spaced)).toMatchObject({ truncated: false, rows: { length: 500 } });
  expect(await whole(rows(501))).toMatchObject({ truncated: true, rows: { length: 500 } });

  const wide = `${Array.from({ length: 60 }, (_, index) => `c${index}`).join()}\n${'1,'.repeat(59)}1`;
  expect(await whole(wide)).toMatchObject({ truncated: true, columns: { length: 50 } });
  expect((await whole(wide)).rows[0]).toHaveLength(50);

  expect((await whole(`a,b\n${'x'.repeat(5000)},1`)).rows[0]?.[0]).toBe(`${'x'.repeat(4096)}…`);
  // All rows fit, but one byte of eight is still unread.
  const cut = await parseCsvPreview('a,b\n1,2', { bytesRead: 7, totalBytes: 8 });
  expect(cut.truncated).toBe(true);
});
