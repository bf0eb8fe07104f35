/*
 * Checks that a header with fields is fenced, while dashes before a blank line or below a headline
 * leave the text as it was.
 */
import { expect, test } from 'vitest';
import { withHeaderAsCode } from './markdown-header.ts';

test.each([
  [
    '---\r\ntitle: Tea\r\n\r\ntags: [a]\r\n---\r\n# Tea',
    '~~~yaml\ntitle: Tea\r\n\r\ntags: [a]\n~~~\n\n# Tea',
  ],
  ['---\n\nTea: green\n\n---\nCoffee', '---\n\nTea: green\n\n---\nCoffee'],
  ['# Tea\n---\na: b\n---\n', '# Tea\n---\na: b\n---\n'],
])('only the header of a note is shown as code: %j', (text, shown) => {
  expect(withHeaderAsCode(text)).toBe(shown);
});
