/*
 * Derives lists from one another and checks that neither adding nor shortening changes the list it
 * began with.
 */
import { expect, test } from 'vitest';
import { EventIds } from './event-ids.ts';

test('each value keeps its ids, whatever becomes of the others', () => {
  const two = EventIds.of(['a', 'b']);
  const three = two.add('c');
  // `three` has already put `c` behind `b` in the shared table, so this list needs its own.
  const other = two.add('x');
  const newest = three.newest(1);
  const again = newest.add('a');
  expect([two, three, other, newest, again].map((ids) => [...ids].join(''))).toEqual([
    'ab',
    'abc',
    'abx',
    'c',
    'ca',
  ]);
  expect(two.has('c')).toBe(false);
  expect(newest.has('a')).toBe(false);
  expect(three.add('b')).toBe(three);
});
