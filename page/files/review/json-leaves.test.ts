/*
 * Checks that keys which look like path syntax don't share a row with real nesting.
 */
import { expect, test } from 'vitest';
import { compareJson } from './json-leaves.ts';

test('each value has a row of its own, whatever the keys are', () => {
  // Unquoted, the key 'a.b' and the b within a would both be $.a.b.
  const before = { 'a.b': 1, a: { b: 2 }, list: [{ 'x[0]': 3, x: [4] }], '': 5 };
  const rows = compareJson(JSON.stringify(before), JSON.stringify({ ...before, 'a.b': 6 }));
  expect(rows).toEqual([
    { path: '$.a.b', before: '2', after: '2' },
    { path: '$.list[0].x[0]', before: '4', after: '4' },
    { path: '$.list[0]["x[0]"]', before: '3', after: '3' },
    { path: '$[""]', before: '5', after: '5' },
    { path: '$["a.b"]', before: '1', after: '6' },
  ]);
});
