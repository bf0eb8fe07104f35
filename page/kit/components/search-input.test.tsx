// @vitest-environment jsdom
import { useState } from 'react';
import { expect, test, vi } from 'vitest';
import { showComponents } from '#page/testing/components.ts';
import { SearchInput, type SearchInputProps } from './search-input.tsx';

/**
 * Holds the text in state as a caller would, since the field is controlled and a cleared text
 * couldn't be seen otherwise. An onChange among the settings is replaced.
 */
function Screen({ value: initial = '', ...settings }: SearchInputProps) {
  const [value, setValue] = useState(initial);
  return (
    <SearchInput {...settings} value={value} onChange={(change) => setValue(change.target.value)} />
  );
}

async function show(settings: SearchInputProps) {
  const { render, run } = showComponents();
  await render(<Screen {...settings} />);
  return {
    run,
    /** Lets timers and animations run, and React draw, until the check holds. */
    async until(check: () => void) {
      // Waits 20 ms before each check. As left runs from 100 down to 0, there are 101 tries in
      // about two seconds; then the last failure is thrown, so that the test shows what didn't
      // hold.
      for (let left = 100; ; left--) {
        await run(() => new Promise((resolve) => setTimeout(resolve, 20)));
        try {
          return check();
        } catch (error) {
          if (left === 0) throw error;
        }
      }
    },
  };
}
const field = () => document.querySelector('input');
const button = (name: string) =>
  document.querySelector<HTMLElement>(`button[aria-label="${name}"]`);

// The columns are the key, clearOnEscape, the expected number of searches and the text left. A key
// pressed during composition neither searches nor clears, whether it is marked by isComposing or
// by key code 229.
test.each([
  [{ key: 'Enter' }, true, 1, 'report'],
  [{ key: 'Enter', isComposing: true }, true, 0, 'report'],
  [{ key: 'Enter', keyCode: 229 }, true, 0, 'report'],
  [{ key: 'Escape' }, true, 0, ''],
  [{ key: 'Escape' }, false, 0, 'report'],
  [{ key: 'Escape', isComposing: true }, true, 0, 'report'],
])('%j, clearing on Escape: %s', async (key, clearOnEscape, searches, left) => {
  const onSearch = vi.fn();
  const { run } = await show({ value: 'report', clearOnEscape, onSearch });
  await run(() => field()?.dispatchEvent(new KeyboardEvent('keydown', { bubbles: true, ...key })));
  expect(onSearch).toHaveBeenCalledTimes(searches);
  expect(field()?.value).toBe(left);
});

test('the icon widens into a field that has the focus, and clearing gives it back', async () => {
  const { run, until } = await show({ variant: 'icon' });
  expect(field()).toBeNull();
  await run(() => button('Search')?.click());
  await until(() => expect(document.activeElement).toBe(field()));

  // The field disappears together with its focus, so the icon button has to take it over, or
  // keyboard users would lose their place.
  await run(() => button('Clear search')?.click());
  await until(() => expect(field()).toBeNull());
  expect(document.activeElement).toBe(button('Search'));
});

test('left empty it closes', async () => {
  const { run, until } = await show({ variant: 'icon' });
  await run(() => button('Search')?.click());
  await until(() => expect(document.activeElement).toBe(field()));
  await run(() => field()?.blur());
  await until(() => expect(field()).toBeNull());
});

test('left with a text it stays', async () => {
  // A text present from the start must not pull the focus into the field, and leaving the field
  // must not bring back the icon while the text is there.
  const { run } = await show({ variant: 'icon', value: 'report' });
  expect(document.activeElement).toBe(document.body);
  await run(() => field()?.focus());
  await run(() => field()?.blur());
  // The icon appears as soon as the field begins to close.
  expect(button('Search')).toBeNull();
});
