/*
 * Checks where mentions and links begin and end in a message, and that rendering escapes what the
 * user typed. Recognised tokens are put in brackets, so an expected string shows both their extent
 * and the unchanged text around them.
 */
import { expect, test } from 'vitest';
import { toSkillDirName } from '#page/foundation/skills/skill-names.ts';
import { buildConnectorToken, renderRichTextHtml, tokenizeRichText } from './rich-text.ts';

/** Mentions and links in brackets. */
const marked = (text: string) =>
  tokenizeRichText(text)
    .map((token) => (token.type === 'text' ? token.text : `[${token.text}]`))
    .join('');

test.each([
  ['Use #weekly-report.', 'Use [#weekly-report].'],
  ['(#a, @Notion)', '([#a], [@Notion])'],
  ['write to me@example.com', 'write to me@example.com'],
  ['# Title, #!', '# Title, #!'],
  ['#週報を書く', '[#週報を書く]'],
  ['See https://example.com/a?b=1#c.', 'See [https://example.com/a?b=1#c].'],
  ['(https://example.com/a_(b))', '([https://example.com/a_(b)])'],
  ['https://example.com/。次', '[https://example.com/]。次'],
])('%j is read as %j', (text, expected) => {
  expect(marked(text)).toBe(expected);
});

test.each(['Weekly Report', 'Report (2)', 'C++', "Ann's notes", 'Q1 & Q2', '.NET', 'Corp.'])(
  'the skill or connector %j is one mention',
  (name) => {
    const mentions = [
      `#${toSkillDirName(name.replace(/^\.|\.$/g, ''))}`,
      buildConnectorToken(name),
    ];
    for (const mention of mentions) expect(marked(`${mention} `)).toBe(`[${mention}] `);
  },
);

test('nothing of a message becomes markup', () => {
  // The pattern excludes quotes, so the link ends before `"b` and its `href` stops at `?a=`.
  const html = renderRichTextHtml(tokenizeRichText('<b>"\n&</b> https://example.com/?a="b'));
  expect(html).toContain('&lt;b&gt;&quot;<br>&amp;&lt;/b&gt; <a ');
  expect(html).toContain('href="https://example.com/?a="');
});
