/*
 * Gives fileFinder each text twice, as the whole from which it builds its pattern and as the part
 * to search, and compares the paths found in order.
 */
import { expect, test } from 'vitest';
import { fileFinder } from './named-files.ts';

const GREEN = 'tea/grün.md'.normalize('NFD');
/**
 * The order matters: index.html stands in two folders, and the first one listed gets the bare
 * name.
 */
const FILES = [
  'site/index.html',
  'old/index.html',
  'old/tea.csv',
  'tea.csv',
  'My plan (2).md',
  '价格.md',
  GREEN,
];

test.each<[string, string[]]>([
  ['I wrote tea.csv.', ['tea.csv']],
  ['See ./old/tea.csv and old\\tea.csv', ['old/tea.csv', 'old/tea.csv']],
  ['It is in /home/ann/shop/tea.csv', ['tea.csv']],
  ['Open index.html', ['site/index.html']],
  ['“My plan (2).md” is ready', ['My plan (2).md']],
  [`tea/grün.md is the same as ${GREEN}, and grün.md, too`, [GREEN, GREEN, GREEN]],
  ['我写了价格.md和tea.csv文件', ['价格.md', 'tea.csv']],
  ['/etc/tea.csv, green-tea.csv, tea.csv.bak, tea.csv/x and coffee.csv are others', []],
])('%s', (text, paths) => {
  const found = fileFinder(text, '/home/ann/shop', FILES)(text);
  expect(found.map(({ path }) => path)).toEqual(paths);
});
