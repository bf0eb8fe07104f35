/*
 * Checks that blank and default names show one label, that case matters, and that a name of the
 * user's own is only trimmed.
 */
import { expect, test } from 'vitest';
import { translate } from '../texts/translation.ts';
import { spaceDisplayName } from './space-names.ts';

test.each([
  [null, 'Untitled Space'],
  ['  ', 'Untitled Space'],
  ['New Space', 'Untitled Space'],
  ['New session', 'Untitled Space'],
  ['new space', 'new space'],
  [' My notes ', 'My notes'],
])('a Space named "%s" shows as "%s"', (name, shown) => {
  expect(spaceDisplayName(name, translate)).toBe(shown);
});
