/*
 * Checks at which number of lines a code block becomes collapsible in each profile, and how a
 * fence's info string is reduced to a language name.
 */
import { expect, test } from 'vitest';
import { buildCodeBlockHtml, type MarkdownProfile, normalizeCodeLanguage } from './code-block.ts';

const labels = { code: 'Code', copy: 'Copy', expand: 'More' };

test.each<[MarkdownProfile, number]>([
  ['compact', 12],
  ['conversation', 20],
  ['document', 32],
])('%s text collapses code of more than %i lines', (profile, most) => {
  // The newline at the very end isn't counted as a line, so 'x\n' repeated 12 times is 12 lines.
  const isCollapsible = (lines: number) =>
    buildCodeBlockHtml('x\n'.repeat(lines), 'js', profile, labels).includes('data-collapsible');
  expect([isCollapsible(most), isCollapsible(most + 1)]).toEqual([false, true]);
});

test.each([
  ['TypeScript title=a.ts', 'typescript'],
  ['C++', 'c++'],
  ['"><b>', 'b'],
  ['  ', ''],
  [undefined, ''],
])('the language of %j is %j', (info, language) => {
  expect(normalizeCodeLanguage(info)).toBe(language);
});
