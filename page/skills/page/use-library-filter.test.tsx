// @vitest-environment jsdom
import { act } from 'react';
import { createRoot } from 'react-dom/client';
import { createMemoryRouter, RouterProvider } from 'react-router';
import { expect, test, vi } from 'vitest';
import { type LibraryFilter, useLibraryFilter } from './use-library-filter.ts';

/**
 * Set again by each render of Library, so every step below calls the functions of the latest
 * render.
 */
let filter: LibraryFilter | undefined;

function Library() {
  filter = useLibraryFilter([]);
  return null;
}

test('a filter that is chosen right after typing stays', async () => {
  vi.stubGlobal('IS_REACT_ACT_ENVIRONMENT', true);
  // With only the interval functions faked, promises and timeouts run as usual, while interval
  // work waits for advanceTimersByTime.
  vi.useFakeTimers({ toFake: ['setInterval', 'clearInterval'] });
  const router = createMemoryRouter([{ path: '*', element: <Library /> }]);
  const root = createRoot(document.createElement('div'));
  await act(() => root.render(<RouterProvider router={router} />));
  await act(() => filter?.setText('tea'));
  await act(async () => filter?.set('skillFilter', 'space'));
  await act(async () => {
    vi.advanceTimersByTime(1000);
  });
  // Neither change may overwrite the other, even after a second of interval work.
  expect(router.state.location.search).toBe('?skillFilter=space&skillSearch=tea');
  await act(() => root.unmount());
  vi.useRealTimers();
});
