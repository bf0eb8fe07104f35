/*
 * Checks that problems wait for a painted page, are asked again after a failed question, and are
 * dropped once settled. The `ask` callback is replaced, so no window is needed.
 */
import { expect, test, vi } from 'vitest';
import { createProblems } from './problems.ts';

test('a problem is explained until the user has read it, whatever happens to the page', async () => {
  const asked: string[] = [];
  // Rejects at first, as when the page goes away before the user answers.
  let answer = (): Promise<void> => Promise.reject(new Error('The page was reloaded'));
  const problems = createProblems(async ({ title }) => {
    asked.push(title);
    await answer();
  });
  await problems.explain(() => ({ title: 'No service', message: '' }));
  expect(asked).toEqual([]);
  problems.pagePainted();
  await expect.poll(() => asked).toEqual(['No service']);

  answer = () => Promise.resolve();
  problems.pagePainted();
  // The problem was taken from the waiting list by the call before and answered, so this one asks
  // nothing.
  problems.pagePainted();
  await expect.poll(() => asked).toEqual(['No service', 'No service']);
});

test('a problem that has settled is not explained any more', async () => {
  const ask = vi.fn(async () => {});
  const problems = createProblems(ask);
  const settled = new AbortController();
  await problems.explain(() => ({ title: 'No service', message: '' }), settled.signal);
  settled.abort();
  problems.pagePainted();
  expect(ask).not.toHaveBeenCalled();
});
