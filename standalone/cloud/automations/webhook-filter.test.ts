/*
 * Tests how a webhook request is judged by its header pattern and how its body is handed on,
 * parsed or as text.
 */
import { expect, test } from 'vitest';
import type { CloudTrigger } from '#api/automations.ts';
import { findMismatch, inputOf } from './webhook-filter.ts';

// The row for X-Time shows that only the first colon separates name and pattern.
test.each([
  ['X-Event: ^(paid|sent)$', null],
  ['x-event : ^sent$', 'The header x-event does not match'],
  ['X-Time: ^10:30', null],
  ['X-Event: *', 'The header pattern "X-Event: *" is not valid'],
  // Matching this would take years.
  ['X-Long: ^(a+)+$', 'The header X-Long does not match'],
])('the pattern "%s" for a header', (header_match, mismatch) => {
  const trigger = { config: { header_match } } as unknown as CloudTrigger;
  // The final "!" makes the nested repetition try every split of the letters, until the time limit
  // ends it as a mismatch.
  const headers = { 'x-event': 'paid', 'x-time': '10:30', 'x-long': `${'a'.repeat(50)}!` };
  expect(findMismatch(trigger, { method: 'POST', query: {}, headers, text: '' })).toBe(mismatch);
});

test('a body is passed on as text if it is nested so deeply that its indents would fill megabytes', () => {
  const bodyOf = (text: string) =>
    inputOf({} as CloudTrigger, { method: 'POST', query: {}, headers: {}, text }).body;
  const nested = (levels: number) => `${'['.repeat(levels)}${']'.repeat(levels)}`;
  expect(bodyOf('{"order": {"id": 7}}')).toEqual({ order: { id: 7 } });
  expect(bodyOf(nested(20))).toEqual(JSON.parse(nested(20)));
  for (const levels of [21, 5000]) expect(bodyOf(nested(levels))).toBe(nested(levels));
  // Only 19 levels deep, but each number is written with 38 spaces, about 4 MB in all, so the size
  // limit applies.
  const wide = nested(19).replace('[]', `[${'1,'.repeat(100_000)}1]`);
  expect(bodyOf(wide)).toBe(wide);
});
