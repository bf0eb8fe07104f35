// @vitest-environment jsdom
import { expect, test, vi } from 'vitest';
import { showComponents } from '#page/testing/components.ts';
import { Contained } from './contained.tsx';

/**
 * Throws while rendering if `of` is missing, since undefined has no length.
 */
function Length({ of }: { of?: string }) {
  return (of as string).length;
}

test('a part that fails leaves the others alone, and comes back with other contents', async () => {
  // React logs errors that a boundary catches; this keeps them out of the test's output.
  vi.spyOn(console, 'error').mockImplementation(() => {});
  const { render } = showComponents();
  const show = (text?: string) =>
    render(
      <>
        <Contained fallback="failed" of={text}>
          <Length of={text} />
        </Contained>{' '}
        beside
      </>,
    );
  await show();
  expect(document.body.textContent).toBe('failed beside');
  // The new `of` makes the boundary try its children again, and "tea" has 3 letters.
  await show('tea');
  expect(document.body.textContent).toBe('3 beside');
});

/**
 * Lives outside the component, so changing it renders nothing by itself.
 */
let isThere = false;

function Late() {
  if (!isThere) throw new Error('It is not there yet');
  return 'there';
}

test('a part that failed can be tried again', async () => {
  vi.spyOn(console, 'error').mockImplementation(() => {});
  const { render, press } = showComponents();
  const retryButton = (retry: () => void) => (
    <button type="button" onClick={retry}>
      Retry
    </button>
  );
  await render(
    <Contained fallback={retryButton}>
      <Late />
    </Contained>,
  );
  // Has to come before the press: the retry renders `Late` again, which would throw once more and
  // bring the button back.
  isThere = true;
  await press('Retry');
  expect(document.body.textContent).toBe('there');
});
