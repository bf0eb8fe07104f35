/*
 * Checks that control characters and direction marks become codes, while the emoji's joiner,
 * U+200D, stays.
 */
import { expect, test } from 'vitest';
import { showOnOneLine } from './hidden-characters.ts';

test.each([
  ['a\tb\u202ec\nd\u200fe', 'a\\u0009b\\u202ec\\u000ad\\u200fe'],
  ['plain “text”, نص and 👩‍🍳', 'plain “text”, نص and 👩‍🍳'],
])('%j can hide nothing', (text, shown) => expect(showOnOneLine(text)).toBe(shown));
