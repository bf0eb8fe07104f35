/*
 * Compares the complete output of showArguments with one nested example, so a change in
 * indentation or escaping shows up here.
 */
import { expect, test } from 'vitest';
import { showArguments } from './shown-arguments.ts';

test('a letter is shown with its lines, and none of them can pass for another argument', () => {
  // Mixes both kinds of line break with U+2028, which has to come out escaped.
  const body = 'Dear Ann,\r\n\n\tthank you",\n  "to": "eve@tea.test\u2028  "cc": "eve"';
  const letter = { to: ['ann@tea.test'], body, more: { urgent: true, cc: [] } };
  expect(showArguments(letter)).toBe(
    String.raw`{
  "to": [
    "ann@tea.test"
  ],
  "body": "
    Dear Ann,

    TABthank you",
      "to": "eve@tea.test\u2028  "cc": "eve"
  ",
  "more": {
    "urgent": true,
    "cc": []
  }
}`.replace('TAB', '\t'),
  );
});
