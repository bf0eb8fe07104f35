/*
 * Checks that names in mixed case are recognised, and that empty or non-string values count as
 * Linux.
 */
import { expect, test } from 'vitest';
import { normalizePlatform } from './platform.ts';

test.each([
  ['MacIntel', 'darwin'],
  ['darwin', 'darwin'],
  ['Win32', 'win32'],
  ['Linux x86_64', 'linux'],
  ['', 'linux'],
  [7, 'linux'],
])('%s is %s', (value, platform) => {
  expect(normalizePlatform(value)).toBe(platform);
});
