/*
 * Pins down by example how links, texts and button names are sorted by their words: whether a link
 * says that it acts, whether a text is nothing but a date or time, and whether a button only
 * searches or shows more. Each row of a table runs as a test of its own, and its last value is the
 * expected answer.
 */
import { expect, test } from 'vitest';
import { isDateOrTime, isToLook, saysThatItActs } from './page-words.ts';

// Where a word stands matters: "delete" counts as a step of the path, even written as %64elete,
// but not inside "delete-a-mail" or as what `q` searches for.
test.each([
  ['/mail/delete/7', '', true],
  ['/mail/%64elete;v=1/7', '', true],
  ['/mail/7?_wpnonce=ab12', '', true],
  ['/mail?id=7&action[]=delete%20', '', true],
  ['/mail?id=7&action=trash', '', true],
  ['/mail?delete=7', '', true],
  ['/mail/delete.php?id=7', '', true],
  ['/mail#/7/delete', '', true],
  ['/mail#!/7?action=delete', '', true],
  ['/help#delete', '', false],
  ['/mail/7', 'Unsubscribe from all', true],
  ['/mail/7', 'Löschen', true],
  ['/mail/7', '✕ Löschen', true],
  ['/mail/7', '削除する', true],
  ['/mail/7', '删除邮件', true],
  ['/mail/trash', 'Trash', false],
  ['/help/delete-a-mail', 'How to delete a mail', false],
  ['/help/delete.html', '', false],
  ['/search?q=delete', 'Cancellations', false],
  ['/news/7', '发布会', false],
])('a link to %s that is called "%s" says that it acts: %s', (path, name, acts) => {
  expect(saysThatItActs(`https://tea.example${path}`, name)).toBe(acts);
});

// One foreign word is enough to fail: "24 mar" passes, "24 tulips" doesn't.
test.each([
  ['2026-12-24', true],
  ['24.12.2026', true],
  ['2026-12-24T17:30', true],
  ['24 December', true],
  ['24. Dez. 2026', true],
  ['2026年12月24日', true],
  ['24 декабря', true],
  ['Thu 24 Dec 2026', true],
  ['24 mar', true],
  ['17:30', true],
  ['5:30 PM', true],
  ['', false],
  ['Thursday', false],
  ['4711', false],
  ['47 11', false],
  ['4711 2026', false],
  ['24 tulips', false],
  ['24.12.2026 hunter2', false],
])('%s is a date or time and nothing else: %s', (text, isOne) => {
  expect(isDateOrTime(text)).toBe(isOne);
});

test('only the whole name of a button tells that it searches', () => {
  const names = ['Search', ' Show  more', '› Früher', '次のページ', 'Search and pay', 'Next', 'OK'];
  // The order of `names` matters, as the first four are the expected ones.
  expect(names.filter(isToLook)).toEqual(names.slice(0, 4));
});
