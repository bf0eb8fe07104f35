import { expect, test, vi } from 'vitest';
import { prepareInstallationScreen } from './first-run.ts';

function storageWith(record: string | null) {
  const storage = { getItem: () => record, setItem: vi.fn() };
  prepareInstallationScreen(storage);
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

test('a damaged record is left for the page to deal with', () => {
  vi.spyOn(console, 'error').mockImplementation(() => {});
  expect(storageWith('{"state":')).toEqual([]);
  expect(console.error).toHaveBeenCalled();
});
