// @vitest-environment jsdom
import { act } from 'react';
import { createRoot } from 'react-dom/client';
import { expect, test, vi } from 'vitest';
import { IconPillToggle } from './icon-pill-toggle.tsx';

const OPTIONS = ['light', 'dark', 'system'].map((value) => ({
  value,
  label: value,
  icon: () => null,
}));

test.each([
  ['light', 'ArrowRight', 'dark'],
  ['system', 'ArrowDown', 'light'],
  ['light', 'ArrowLeft', 'system'],
])('from %s, %s chooses and goes to %s', async (value, key, next) => {
  vi.stubGlobal('IS_REACT_ACT_ENVIRONMENT', true);
  const page = document.body.appendChild(document.createElement('div'));
  const root = createRoot(page);
  const onValueChange = vi.fn();
  await act(() => root.render(<IconPillToggle {...{ value, onValueChange }} options={OPTIONS} />));

  const reachable = page.querySelectorAll<HTMLElement>('[role=radio][tabindex="0"]');
  expect([...reachable].map((option) => option.title)).toEqual([value]);
  reachable[0]?.focus();
  act(() => void reachable[0]?.dispatchEvent(new KeyboardEvent('keydown', { key, bubbles: true })));
  expect(onValueChange.mock.calls).toEqual([[next]]);
  expect(document.activeElement?.getAttribute('title')).toBe(next);

  await act(() => root.unmount());
  page.remove();
  vi.unstubAllGlobals();
});
