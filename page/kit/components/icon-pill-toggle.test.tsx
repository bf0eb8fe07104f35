// @vitest-environment jsdom
import { expect, test, vi } from 'vitest';
import { showComponents } from '#page/testing/components.ts';
import { IconPillToggle } from './icon-pill-toggle.tsx';

const OPTIONS = ['light', 'dark', 'system'].map((value) => ({
  value,
  label: value,
  icon: () => null,
}));

// The first option steps back to the last and the last steps on to the first, so both wraps are
// covered. In rtl ArrowLeft goes forward, from light to dark, while ArrowDown ignores the
// direction.
test.each([
  ['light', 'ArrowRight', 'dark', 'ltr'],
  ['system', 'ArrowDown', 'light', 'rtl'],
  ['light', 'ArrowLeft', 'system', 'ltr'],
  ['light', 'ArrowLeft', 'dark', 'rtl'],
])('from %s, %s chooses and goes to %s (%s)', async (value, key, next, direction) => {
  document.documentElement.dir = direction;
  const onValueChange = vi.fn();
  const { render, run } = showComponents();
  await render(<IconPillToggle value={value} onValueChange={onValueChange} options={OPTIONS} />);

  // Exactly one option may be in the tab order, the chosen one; the key is sent from it and
  // bubbles up to the group's handler.
  const reachable = document.querySelectorAll<HTMLElement>('[role=radio][tabindex="0"]');
  expect([...reachable].map((option) => option.title)).toEqual([value]);
  reachable[0]?.focus();
  await run(() =>
    reachable[0]?.dispatchEvent(new KeyboardEvent('keydown', { key, bubbles: true })),
  );
  expect(onValueChange.mock.calls).toEqual([[next]]);
  expect(document.activeElement?.getAttribute('title')).toBe(next);
});
