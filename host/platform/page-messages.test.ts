/*
 * Checks the order of notices with a page that answers one turn late.
 */
import { setImmediate as nextTurn } from 'node:timers/promises';
import { expect, test } from 'vitest';
import { PageNotices } from './page-messages.ts';

test('no notice overtakes a long one, which takes several parts', async () => {
  const arrived: string[] = [];
  const notices = new PageNotices(async (expression) => {
    await nextTurn();
    arrived.push(/first|long|next|last/.exec(expression)?.[0] ?? 'part');
  });
  notices.send('first', []);
  // With the notice around them, these dashes just exceed two parts of 1,000,000, which makes
  // three; the name is in the first.
  notices.send('long', ['-'.repeat(2_000_000)]);
  notices.send('next', []);
  notices.send('last', []);
  await notices.allSent();
  await nextTurn();
  expect(arrived).toEqual(['first', 'long', 'part', 'part', 'next', 'last']);
});
