// @vitest-environment jsdom
import { act } from 'react';
import { createRoot } from 'react-dom/client';
import { expect, test, vi } from 'vitest';
import { Contained } from './contained.tsx';

function Length({ of }: { of?: string }) {
  return (of as string).length;
}

test('a part that fails leaves the others alone, and comes back with other contents', () => {
  vi.spyOn(console, 'error').mockImplementation(() => {});
  vi.stubGlobal('IS_REACT_ACT_ENVIRONMENT', true);
  const root = createRoot(document.body);
  const show = (text?: string) =>
    act(() =>
      root.render(
        <>
          <Contained fallback="failed" of={text}>
            <Length of={text} />
          </Contained>{' '}
          beside
        </>,
      ),
    );
  show();
  expect(document.body.textContent).toBe('failed beside');
  show('tea');
  expect(document.body.textContent).toBe('3 beside');
});
