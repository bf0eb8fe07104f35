/*
 * Pins how an account becomes a name to greet with, and tests the hours on both sides of each
 * boundary: 4 and 5, 11 and 12, 16 and 17.
 */
import { expect, test } from 'vitest';
import { dayTime, displayNameFromAccount } from './greeting.ts';

test.each([
  ['first.last@example.com', 'First Last'],
  ['north_wind-team', 'North Wind Team'],
  ['  ', ''],
  ['@example.com', '@example.com'],
])('the user of "%s" is greeted as "%s"', (account, name) => {
  expect(displayNameFromAccount(account)).toBe(name);
});

test('the greeting depends on the time of day', () => {
  expect([4, 5, 11, 12, 16, 17].map(dayTime)).toEqual([
    ...['evening', 'morning', 'morning'],
    ...['afternoon', 'afternoon', 'evening'],
  ]);
});
