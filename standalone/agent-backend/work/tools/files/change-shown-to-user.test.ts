import { expect, test } from 'vitest';
import { showChange } from './change-shown-to-user.ts';

const lines = (count: number, text: (index: number) => string) =>
  Array.from({ length: count }, (_, index) => `${text(index)}\n`).join('');

test('what takes the place of a long text is shown, too', async () => {
  const shown = await showChange(
    lines(600, (index) => `old ${index}`),
    'new\n',
  );
  expect(shown.split('\n').slice(-3)).toEqual(['-old 499', '… and 100 more lines', '+new']);
});

test('a long table that changes almost everywhere is compared at once', {
  timeout: 20_000,
}, async () => {
  const table = lines(100_000, (index) => `${(index * index) % 7}`);
  const shown = await showChange(table, table.replaceAll('\n1', '\n0\n1'));
  expect(shown.split('\n').slice(0, 3)).toEqual(['Line 2:', '-1', '-4']);
  expect(shown).toContain('\n+0\n+1\n+4\n');
  // What stands at the end may do harm.
  const whole = await showChange(null, table);
  expect(whole).toBe(table.trimEnd().replace(/^/gm, '+'));
});
