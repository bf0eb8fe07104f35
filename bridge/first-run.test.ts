/*
 * Checks that the saved record is set to the installation screen once per window storage, with its
 * other fields kept, and that a record that can't be parsed is not overwritten.
 */
import { expect, test, vi } from 'vitest';
import { prepareInstallationScreen } from './first-run.ts';

/**
 * Returns the writes as pairs of key and parsed value. `getItem` keeps giving the original record,
 * so two calls that share a `windowStorage` differ only in the mark left there, as after a reload.
 */
function storageWith(record: string | null, windowStorage = new Map<string, string>()) {
  const storage = { getItem: () => record, setItem: vi.fn() };
  prepareInstallationScreen(storage, {
    getItem: (key) => windowStorage.get(key) ?? null,
    setItem: (key, value) => void windowStorage.set(key, value),
  });
  return storage.setItem.mock.calls.map(([key, text]) => [key, JSON.parse(text)]);
}

test('the next start shows the installation and keeps who is signed in', () => {
  const saved = { state: { token: 'abc', initState: 'done', theme: 'claw' }, version: 11 };
  expect(storageWith(JSON.stringify(saved))).toEqual([
    ['auth-storage', { ...saved, state: { ...saved.state, initState: 'carousel' } }],
  ]);
  expect(storageWith(null)).toEqual([
    ['auth-storage', { state: expect.objectContaining({ initState: 'carousel' }), version: 0 }],
  ]);
});

test('a reload leaves the user who is past the installation where they are', () => {
  const saved = JSON.stringify({ state: { initState: 'done' }, version: 11 });
  const windowStorage = new Map<string, string>();
  expect(storageWith(saved, windowStorage)).toHaveLength(1);
  expect(storageWith(saved, windowStorage)).toEqual([]);
});

test('a damaged record is left for the page to deal with', () => {
  // The failure is caught and logged, so the log is silenced here and checked below.
  vi.spyOn(console, 'error').mockImplementation(() => {});
  expect(storageWith('{"state":')).toEqual([]);
  expect(console.error).toHaveBeenCalled();
});
