// @vitest-environment jsdom
import { act } from 'react';
import { createRoot } from 'react-dom/client';
import { expect, test, vi } from 'vitest';
import { authStore } from '#page/foundation/account/auth-store.ts';
import { refusal, startServices } from '#page/testing/services.ts';
import { useListing } from './use-listing.ts';

const place = {
  space: undefined,
  spaceId: 'space',
  projectId: 'session',
  taskId: null,
  targets: [{ id: 'session' }],
};
let listing: ReturnType<typeof useListing>;

function Files() {
  listing = useListing(place);
  return null;
}

test('files are listed once the backend allows it, and again when the user returns to the window', async () => {
  vi.stubGlobal('IS_REACT_ACT_ENVIRONMENT', true);
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] });
  for (const level of ['warn', 'error'] as const) vi.spyOn(console, level).mockReturnValue();
  authStore.setState({ user_id: 7, email: 'jo@example.com' });
  const { answer } = startServices({ 'GET /files': () => refusal('Not now') });
  const root = createRoot(document.createElement('div'));
  const next = () => act(() => vi.runOnlyPendingTimersAsync());

  await act(() => root.render(<Files />));
  await next();
  expect(listing).toMatchObject({ isListing: true, hasFailed: false });
  await next();
  expect(listing).toMatchObject({ isListing: false, hasFailed: true });
  answer('GET /files', []);
  await next();
  expect(listing).toMatchObject({ files: [], hasFailed: false });

  // Meanwhile, the user has saved a file in another program.
  answer('GET /files', [{ filename: 'tea.txt', url: '/tea.txt' }]);
  act(() => void window.dispatchEvent(new Event('focus')));
  await next();
  expect(listing.files).toMatchObject([{ name: 'tea.txt' }]);

  await act(() => root.unmount());
  vi.useRealTimers();
});
