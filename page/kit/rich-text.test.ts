/*
 * Checks how typed text is split into links, skills, connectors and plain text, and how the pieces
 * become HTML. Examples fix where each kind begins and ends, and random texts check that splitting
 * loses nothing. The rest covers connector tokens, skill folder names and web addresses.
 */
import fc from 'fast-check';
import { expect, test } from 'vitest';
import { KNOWN_INPUTS } from '#page/testing/known-inputs.ts';
import {
  buildConnectorToken,
  isOpenableSkillName,
  normalizeRichUrl,
  renderRichTextHtml,
  SKILL_CHIP_CLASSES,
  tokenizeRichText,
} from './rich-text.ts';

const marked = (text: string) =>
  tokenizeRichText(text)
    .filter(({ type }) => type !== 'text')
    .map(({ type, text: piece }) => `${type} ${piece}`);

test.each<[string, string[]]>([
  ['', []],
  ['Read https://a.test/b?c=d#e.', ['url https://a.test/b?c=d#e']],
  ['(see https://a.test/b_(c))', ['url https://a.test/b_(c)']],
  ['看https://a.test/b，然后', ['url https://a.test/b']],
  ['https://.', []],
  ['javascript://a.test', []],
  [
    'Use #report, then #数据-分析 and #my-skill_2.1.',
    ['skill #report', 'skill #数据-分析', 'skill #my-skill_2.1'],
  ],
  ['#draft-(beta) (#one)', ['skill #draft-(beta)', 'skill #one']],
  ['# Title, C# and ##', []],
  ['Ask @slack. Not a@b.test, 用@lark', ['connector @slack', 'connector @lark']],
  ['@ alone', []],
])('%j holds %j', (text, pieces) => {
  expect(marked(text)).toEqual(pieces);
});

test('only skills and connectors that exist are told from other words', () => {
  const tokens = tokenizeRichText('#12 by @bob: use #report', new Set(['#report']));
  expect(tokens.filter(({ type }) => type !== 'text')).toEqual([
    { type: 'skill', text: '#report' },
  ]);
});

test('the pieces of any text are the text', () => {
  const part = fc.constantFrom(
    'https://',
    'a.test',
    '.',
    ')',
    '(',
    '#',
    '@',
    'word',
    ' ',
    '\n',
    '😀',
    '-',
  );
  fc.assert(
    fc.property(
      fc.array(part).map((parts) => parts.join('')),
      (text) => {
        const pieces = tokenizeRichText(text).map((token) => token.text);
        expect(pieces.join('')).toBe(text);
        // The joined text wouldn't reveal an empty piece.
        expect(pieces).not.toContain('');
      },
    ),
    KNOWN_INPUTS,
  );
});

test('what has a meaning in HTML is shown as it is written', () => {
  // The quotation mark ends the link, so the address stops at "b=".
  const html = renderRichTextHtml(tokenizeRichText(`<b>&\n"x" https://a.test/?a=1&b="`));
  expect(html).toMatch(
    /^&lt;b&gt;&amp;<br>&quot;x&quot; <a href="https:\/\/a.test\/\?a=1&amp;b=" /,
  );
  // Only the renderer's own tags may appear, not the typed "<b>".
  expect(html.match(/<\/?\w+/g)).toEqual(['<br', '<a', '</a']);
});

test('a skill has one colour everywhere', () => {
  const colorOf = (text: string) =>
    SKILL_CHIP_CLASSES.filter((color) =>
      renderRichTextHtml(tokenizeRichText(text)).includes(color),
    );
  // Without this, two empty lists would satisfy the comparison below.
  expect(colorOf('#report')).toHaveLength(1);
  expect(colorOf('Please #report now')).toEqual(colorOf('#report'));
});

test.each([
  'Slack',
  'Google Calendar',
  'X(Twitter)',
  'Q. & A.',
  '日本語 コネクタ',
  'हिन्दी',
  '???',
  'a.b_c-d',
])('the token of the connector %s is read back as one', (name) => {
  const token = buildConnectorToken(name);
  expect(tokenizeRichText(`${token} x`)[0]).toEqual({ type: 'connector', text: token });
});

test.each([
  ['report', true],
  ['..', false],
  ['', false],
  ['a/b', false],
  ['a\\b', false],
  ['a\n', false],
])('a folder of skills can be named %j: %s', (name, isOpenable) => {
  expect(isOpenableSkillName(name)).toBe(isOpenable);
});

// "a.test" has no scheme and doesn't parse; "javascript:" parses, but its protocol is refused.
test.each([
  ['https://a.test', 'https://a.test/'],
  ['javascript:alert(1)', null],
  ['a.test', null],
])('the address of %s is %s', (text, address) => {
  expect(normalizeRichUrl(text)).toBe(address);
});
