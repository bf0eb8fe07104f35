/*
 * Checks that leading zeros are dropped and that ids without a number give null.
 */
import { expect, test } from 'vitest';
import { formatSubtaskNumber } from './subtask-number.ts';

test.each([
  ['1766656.01.2', '1.2'],
  ['3', '3'],
  ['0b1c-7f', null],
  ['', null],
])('the subtask %j has the number %j', (id, expected) => {
  expect(formatSubtaskNumber(id)).toBe(expected);
});
