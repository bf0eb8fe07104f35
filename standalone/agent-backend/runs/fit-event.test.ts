/*
 * Checks that `fitEvent` returns short data untouched and cuts long data below the page's limit
 * without losing more than necessary.
 */
import { expect, test } from 'vitest';
import { fitEvent } from './fit-event.ts';

test('only data that would be too long for the page is shortened, however it is escaped', () => {
  const usual = { message: 'x'.repeat(100_000), ids: [1, 2] };
  expect(fitEvent(usual)).toBe(usual);

  const file = { path: '/home/ann/notes/a.md', artifact_id: 'a'.repeat(400) };
  const artifacts = Array.from({ length: 10_000 }, () => file);
  for (const data of [{ process_task_id: 's1', output: '\u0001'.repeat(100_000) }, { artifacts }]) {
    const text = JSON.stringify(fitEvent(data));
    expect(text.length).toBeLessThan(131_072);
    expect(text.length).toBeGreaterThan(30_000);
  }
  expect(fitEvent({ artifacts }).artifacts[0]).toEqual(file);
});

test('a record with very many fields or a very long key can be shortened', () => {
  const many = Object.fromEntries(Array.from({ length: 20_000 }, (_, index) => [`k${index}`, 1]));
  const { decision } = fitEvent({ interaction_id: 'i1', decision: many });
  expect(Object.keys(decision).length).toBeGreaterThan(100);
  // Keys are not shortened, so the limit halves until no entry is left.
  expect(fitEvent({ ['k'.repeat(200_000)]: 1 })).toEqual({});
});
