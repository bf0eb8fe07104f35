/*
 * Pins down how run times and success rates are rounded, above all at the borders between units.
 */
import { expect, test } from 'vitest';
import type { TriggerExecution } from '#api/automations.ts';
import { formatExecutionDuration, successRate } from './execution-row.ts';

test.each([
  [null, ''],
  [0, ''],
  [0.0004, '0ms'],
  [0.25, '250ms'],
  [12.34, '12.3s'],
  [59.96, '60.0s'],
  [60, '1m 0s'],
  [119.7, '2m 0s'],
  [125.6, '2m 6s'],
])('%s seconds are "%s"', (seconds, text) => {
  expect(formatExecutionDuration(seconds)).toBe(text);
});

// Two completed of three ended runs make 67; runs that are unfinished or missed don't count, so
// the second case has no rate.
test.each<[TriggerExecution['status'][], number | null]>([
  [['completed', 'completed', 'failed', 'running'], 67],
  [['running', 'pending', 'missed'], null],
])('%j is a success rate of %s', (statuses, rate) => {
  const executions = statuses.map((status) => ({ id: '', created_at: '', status }));
  expect(successRate(executions)).toBe(rate);
});
