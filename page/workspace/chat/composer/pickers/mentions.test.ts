/*
 * Checks that toggling a skill adds or removes its mention with tidy spacing, and that an added
 * mention is then found.
 */
import { expect, test } from 'vitest';
import { hasMention, toggleMention } from './mentions.ts';

test.each([
  ['', '#report '],
  ['Write', 'Write #report '],
  ['Write  ', 'Write #report '],
  ['Write:\n', 'Write:\n#report '],
  // Another skill, whose name begins in the same way.
  ['Use #report-weekly', 'Use #report-weekly #report '],
])('a skill is added to %j', (text, expected) => {
  expect(toggleMention(text, '#report')).toBe(expected);
  expect(hasMention(expected, '#report')).toBe(true);
});

// Only spaces next to the mention are closed up. Line breaks and the double space in 'one  gap'
// stay as they are.
test.each([
  ['#report ', ''],
  ['write #report  now', 'write now'],
  ['one  gap\n\n#report\n\ntwo', 'one  gap\n\n\n\ntwo'],
  ['#report-weekly #report', '#report-weekly'],
  ['now #report, please', 'now , please'],
])('a skill is removed from %j', (text, expected) => {
  expect(toggleMention(text, '#report')).toBe(expected);
});
