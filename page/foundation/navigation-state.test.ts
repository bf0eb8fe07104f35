/*
 * Checks with tables which path a navigation state returns to, and which paths count as home or
 * settings.
 */
import { expect, test } from 'vitest';
import { getReturnPath, isHomeOrSettingsPath } from './navigation-state.ts';

// In the second row, "//" would lead to another host, so `from` is used instead.
test.each([
  [{ detailFrom: '/home', from: '/x' }, '/home'],
  [{ detailFrom: '//evil.example', from: '/home?section=spaces' }, '/home?section=spaces'],
  [{ from: 'https://evil.example' }, null],
  [null, null],
])('%o returns to %s', (state, path) => {
  expect(getReturnPath(state)).toBe(path);
});

test.each([
  ['/home', true],
  ['/Settings/', true],
  ['/home/x', false],
  ['/', false],
])('%s is home or settings: %s', (path, expected) => {
  expect(isHomeOrSettingsPath(path)).toBe(expected);
});
