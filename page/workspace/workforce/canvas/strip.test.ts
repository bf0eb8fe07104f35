/*
 * Pins the pixel positions of the strip, the limits of its movement and the numbers taken from
 * subtask ids.
 */
import { expect, test } from 'vitest';
import { COLUMN_WIDTH, clampToStrip, layOutStrip } from './strip.ts';
import { formatSubtaskNumber } from './subtask-number.ts';

// The second agent starts at 8 + 342 + 20 = 370. Doubling its width moves the third from 732 to
// 1074.
test('an expanded agent pushes the others aside', () => {
  expect(layOutStrip([COLUMN_WIDTH, COLUMN_WIDTH, COLUMN_WIDTH])).toEqual({
    places: [8, 370, 732],
    width: 1082,
  });
  expect(layOutStrip([COLUMN_WIDTH, 2 * COLUMN_WIDTH, COLUMN_WIDTH]).places).toEqual([
    8, 370, 1074,
  ]);
  expect(layOutStrip([]).width).toBe(0);
});

// The furthest position to the left is 700 - 1082 = -382.
test.each([
  [-500, 700, -382],
  [-100, 700, -100],
  [50, 700, 0],
  // All of it fits.
  [-100, 1082, 0],
  // Not measured yet.
  [-100, 0, 0],
])('a strip of 1082 px moved to %i in %i px stands at %i', (x, visible, expected) => {
  expect(clampToStrip(x, 1082, visible)).toBe(expected);
});

test.each([
  ['1766656.01.2', '1.2'],
  ['3', '3'],
  ['0b1c-7f', null],
  ['', null],
])('the subtask %j has the number %j', (id, expected) => {
  expect(formatSubtaskNumber(id)).toBe(expected);
});
