// @vitest-environment jsdom
import { expect, test } from 'vitest';
import { showComponents } from '#page/testing/components.ts';
import { useFocusedHeading } from './use-focused-heading.ts';

/**
 * The negative tabIndex lets a script focus the heading, which a plain h1 refuses.
 */
function Detail({ itemId, isLeft = false }: { itemId?: string; isLeft?: boolean }) {
  const heading = useFocusedHeading(itemId);
  return (
    <>
      <div inert={isLeft}>
        <input />
      </div>
      <h1 ref={heading} tabIndex={-1}>
        {itemId}
      </h1>
    </>
  );
}

test('a heading takes the keyboard, but not from a search beside it', async () => {
  const { render, run } = showComponents();
  const focused = () => document.activeElement?.tagName;
  await render(<Detail />);
  expect(focused()).toBe('H1');
  await run(() => document.querySelector('input')?.focus());
  // A new id runs the effect again, but the input still has the keyboard.
  await render(<Detail itemId="tea" />);
  expect(focused()).toBe('INPUT');
  // The id must change here too, or the effect wouldn't run. The focus in an inert part no longer
  // counts as use.
  await render(<Detail itemId="coffee" isLeft />);
  expect(focused()).toBe('H1');
});
