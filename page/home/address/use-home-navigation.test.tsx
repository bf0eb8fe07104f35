// @vitest-environment jsdom
import { MemoryRouter, useLocation } from 'react-router';
import { expect, test } from 'vitest';
import { withDetailFrom } from '#page/foundation/navigation-state.ts';
import { spaceDetailPath } from '#page/foundation/spaces/space-detail-path.ts';
import { showComponents } from '#page/testing/components.ts';
import { useHomeNavigation } from './use-home-navigation.ts';

/**
 * Shows the current address as the button's label, so the test can both find the button by it and
 * read where the click led.
 */
function Detail() {
  const { pathname, search } = useLocation();
  const { leaveDetail } = useHomeNavigation();
  return (
    <button type="button" onClick={() => leaveDetail()}>
      {pathname + search}
    </button>
  );
}

test('a detail leads back to where it was opened, also after a reload of the window', async () => {
  const { render, press } = showComponents();
  const detail = spaceDetailPath('a', 'tasks');
  const [pathname, search] = detail.split('?');
  // The state says that the detail was opened from '/', while the history holds only this one
  // entry, as after a reload. Going back is impossible, so leaveDetail has to navigate to the
  // remembered path.
  const state = withDetailFrom(null, '/');
  await render(
    <MemoryRouter initialEntries={[{ pathname, search: `?${search}`, state }]}>
      <Detail />
    </MemoryRouter>,
  );
  await press(detail);
  expect(document.querySelector('button')?.textContent).toBe('/');
});
