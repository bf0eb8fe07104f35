/*
 * Checks the order by last run: 2 is the only one with a time, and 1 and 3 keep their order.
 */
import { expect, test } from 'vitest';
import type { CloudTrigger } from '#api/automations.ts';
import { sortTriggers } from './sort-triggers.ts';

test('automations that have never run come last', () => {
  const triggers = [{ id: 1 }, { id: 2, last_executed_at: '2026-01-02' }, { id: 3 }];
  const sorted = sortTriggers(triggers as CloudTrigger[], 'lastExecutionTime');
  expect(sorted.map(({ id }) => id)).toEqual([2, 1, 3]);
});
