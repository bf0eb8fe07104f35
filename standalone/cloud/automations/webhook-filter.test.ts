import { expect, test } from 'vitest';
import type { CloudTrigger } from '#api/automations.ts';
import { findMismatch } from './webhook-filter.ts';

test.each([
  ['X-Event: ^(paid|sent)$', null],
  ['x-event : ^sent$', 'The header x-event does not match'],
  ['X-Time: ^10:30', null],
  ['X-Event: *', 'The header pattern "X-Event: *" is not valid'],
  // Matching this would take years.
  ['X-Long: ^(a+)+$', 'The header X-Long does not match'],
])('the pattern "%s" for a header', (header_match, mismatch) => {
  const trigger = { config: { header_match } } as unknown as CloudTrigger;
  const headers = { 'x-event': 'paid', 'x-time': '10:30', 'x-long': `${'a'.repeat(50)}!` };
  expect(findMismatch(trigger, { method: 'POST', query: {}, headers, text: '' })).toBe(mismatch);
});
