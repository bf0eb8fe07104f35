/*
 * Checks that tags in browser or POSIX form lead to a menu locale, and that other languages or
 * values give null.
 */
import { expect, test } from 'vitest';
import { toNativeMenuLocale } from './index.ts';

test.each([
  ['zh_TW', 'zh-Hant'],
  ['zh-Hant-SG', 'zh-Hant'],
  ['zh', 'zh-Hans'],
  ['en-GB', 'en-US'],
  [' de_AT.UTF-8', 'de'],
  ['pt-BR', null],
  ['C', null],
  [undefined, null],
])('the system language %s has the menu locale %s', (language, expected) => {
  expect(toNativeMenuLocale(language)).toBe(expected);
});
