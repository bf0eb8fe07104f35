/*
 * Checks which addresses and names of links count as acting instead of leading somewhere, and
 * which names of buttons count as mere searching or leafing.
 */
import { expect, test } from 'vitest';
import { isToLook, saysThatItActs } from './button-words.ts';

// In /mail/delete/7, the part 7 is passed over because it has only digits, which leaves "delete"
// to be matched. The part "delete-a-mail" doesn't count, because a part must match as a whole.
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

test('only the whole name of a button tells that it searches', () => {
  const names = ['Search', ' Show  more', '› Früher', '次のページ', 'Search and pay', 'Next', 'OK'];
  expect(names.filter(isToLook)).toEqual(names.slice(0, 4));
  // Pages choose these names. This one took many seconds.
  expect(isToLook(`Search${' '.repeat(100_000)}›.`)).toBe(true);
  // The blanks shrink to a single one, which gives "search for", and that is no whole name in the
  // list.
  expect(isToLook(`Search${' '.repeat(100_000)}for`)).toBe(false);
});
