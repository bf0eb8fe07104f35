// @vitest-environment jsdom
import { expect, test, vi } from 'vitest';
import { showComponents } from '#page/testing/components.ts';
import { FoldRow } from './fold-row.tsx';

// Switches the open prop by hand, as a parent does when work ends. The selection holds the row
// open against that switch, but not against a click.
test('work that is done folds away, but not while somebody selects text in it', async () => {
  const { render, run } = showComponents();
  // jsdom has no IntersectionObserver, so another observer class takes its name.
  vi.stubGlobal('IntersectionObserver', ResizeObserver);
  const header = () => document.querySelector('button');
  const isOpen = () => header()?.getAttribute('aria-expanded') === 'true';
  const show = (isAtWork: boolean) =>
    render(
      <FoldRow open={isAtWork} onToggle={() => {}} title="Search">
        <p>Tea costs 5 dollars</p>
      </FoldRow>,
    );
  await show(true);
  await show(false);
  expect(isOpen()).toBe(false);

  await show(true);
  const text = document.querySelector('p');
  // Has to happen while the row is open, before it is told to close.
  if (text) getSelection()?.selectAllChildren(text);
  await show(false);
  expect(isOpen()).toBe(true);
  await run(() => header()?.click());
  expect(isOpen()).toBe(false);
});
