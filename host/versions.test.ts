/*
 * Checks the order and the syntax of version texts: one sorted list exercises `isNewer`, and
 * malformed values exercise `isVersion`.
 */
import { expect, test } from 'vitest';
import { isNewer, isVersion } from './versions.mjs';

test('versions are ordered as numbers, with previews before their release', () => {
  const ordered = [
    ...['0.9.0', '0.10.0', '1.0.0-alpha', '1.0.0-alpha.1', '1.0.0-alpha.beta', '1.0.0-beta.2'],
    ...['1.0.0-beta.11', '1.0.0-rc-x', '1.0.0', '1.0.9', '1.0.10', '2.0.0-1'],
  ];
  const shuffled = [...ordered].sort().reverse();
  // `isNewer` answers only yes or no, so true becomes 1 and false becomes -1; no two entries are
  // equal.
  expect(shuffled.sort((one, other) => Number(isNewer(one, other)) || -1)).toEqual(ordered);
  expect(ordered.some((version) => isNewer(version, version))).toBe(false);
});

test.each(['1.0', '1.0.0-', '1.0.0-a..b', '01.0.0', '1.0.0-a/b', '../1.0.0', '1.0.0\n', null])(
  '%j is no version',
  (text) => expect(isVersion(text)).toBe(false),
);
