// @vitest-environment jsdom
import { act, useState } from 'react';
import { createRoot, type Root } from 'react-dom/client';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { SearchInput, type SearchInputProps } from './search-input.tsx';

let root: Root;
let page: HTMLElement;

beforeEach(() => {
  vi.stubGlobal('IS_REACT_ACT_ENVIRONMENT', true);
  page = document.body.appendChild(document.createElement('div'));
  root = createRoot(page);
});

afterEach(async () => {
  await act(() => root.unmount());
  page.remove();
  vi.unstubAllGlobals();
});

function Screen({ value: initial = '', ...settings }: SearchInputProps) {
  const [value, setValue] = useState(initial);
  return (
    <SearchInput {...settings} value={value} onChange={(change) => setValue(change.target.value)} />
  );
}

const show = (settings: SearchInputProps) => act(() => root.render(<Screen {...settings} />));
const field = () => page.querySelector('input');
const button = (name: string) => page.querySelector<HTMLElement>(`button[aria-label="${name}"]`);

/** Lets timers and animations run, and React draw, until the check holds. */
async function until(check: () => void) {
  for (let left = 100; ; left--) {
    await act(() => new Promise((resolve) => setTimeout(resolve, 20)));
    try {
      return check();
    } catch (error) {
      if (left === 0) throw error;
    }
  }
}

function press(init: KeyboardEventInit) {
  act(() => void field()?.dispatchEvent(new KeyboardEvent('keydown', { bubbles: true, ...init })));
}

test.each([
  [{ key: 'Enter' }, true, 1, 'report'],
  [{ key: 'Enter', isComposing: true }, true, 0, 'report'],
  [{ key: 'Enter', keyCode: 229 }, true, 0, 'report'],
  [{ key: 'Escape' }, true, 0, ''],
  [{ key: 'Escape' }, false, 0, 'report'],
  [{ key: 'Escape', isComposing: true }, true, 0, 'report'],
])('%j, clearing on Escape: %s', async (key, clearOnEscape, searches, left) => {
  const onSearch = vi.fn();
  await show({ value: 'report', clearOnEscape, onSearch });
  press(key);
  expect(onSearch).toHaveBeenCalledTimes(searches);
  expect(field()?.value).toBe(left);
});

test('the icon widens into a field that has the focus, and clearing gives it back', async () => {
  await show({ variant: 'icon' });
  expect(field()).toBeNull();
  act(() => button('Search')?.click());
  await until(() => expect(document.activeElement).toBe(field()));

  act(() => button('Clear search')?.click());
  await until(() => expect(field()).toBeNull());
  expect(document.activeElement).toBe(button('Search'));
});

test('left empty it closes, left with a text it stays', async () => {
  await show({ variant: 'icon' });
  act(() => button('Search')?.click());
  await until(() => expect(document.activeElement).toBe(field()));
  act(() => field()?.blur());
  await until(() => expect(field()).toBeNull());

  await act(() => root.render(<Screen key="another" variant="icon" value="report" />));
  expect(document.activeElement).toBe(document.body);
  act(() => field()?.focus());
  act(() => field()?.blur());
  await act(() => new Promise((resolve) => setTimeout(resolve, 300)));
  expect(field()?.value).toBe('report');
});
