// @vitest-environment jsdom
import { act } from 'react';
import { createRoot, type Root } from 'react-dom/client';
import { createMemoryRouter, RouterProvider } from 'react-router';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { authStore, getAuthStore } from '#page/foundation/account/auth-store.ts';
import { AuthGuard } from './auth-guard.tsx';

const ANN = { token: 'anns', username: 'ann', email: 'ann@example.test', user_id: 1 };
const BOB = { token: 'bobs', username: 'bob', email: 'bob@example.test', user_id: 2 };

/**
 * The input is uncontrolled, so typed text lives only in the DOM: a re-render keeps it and a
 * remount empties it. An empty value therefore shows that the guard took the old page down.
 */
const Note = () => <input />;
const page = document.createElement('div');
let root: Root;
let router: ReturnType<typeof createMemoryRouter>;
/**
 * Reads the router at each call, since every test gets a new one.
 */
const place = () => router.state.location.pathname + router.state.location.search;

beforeEach(async () => {
  vi.stubGlobal('IS_REACT_ACT_ENVIRONMENT', true);
  authStore.setState({ ...ANN, localProxyValue: null });
  router = createMemoryRouter(
    [
      { path: '/login', element: null },
      { element: <AuthGuard />, children: [{ path: '*', element: <Note /> }] },
    ],
    { initialEntries: ['/home?skillId=tea'] },
  );
  root = createRoot(page);
  await act(() => root.render(<RouterProvider router={router} />));
});
afterEach(() => act(() => root.unmount()));

const write = (text: string) => {
  const input = page.querySelector('input');
  if (input) input.value = text;
};
const written = () => page.querySelector('input')?.value;

test('a tab that missed the log-out of one user shows the next one nothing of them', async () => {
  write("Ann's secret");
  // Bob replaces Ann with no log-out between. The session number changes while the location key
  // stays, so the guard renders a redirect to `/` in place of the outlet, which unmounts Ann's
  // input.
  await act(async () => getAuthStore().setAuth(BOB));
  expect([place(), written()]).toEqual(['/', '']);

  // A new token for the same user must not count as a new visit, or Bob would lose his text on
  // every renewal.
  write("Bob's secret");
  await act(async () => getAuthStore().setAuth({ ...BOB, token: 'renewed' }));
  expect([place(), written()]).toEqual(['/', "Bob's secret"]);
  await act(async () => getAuthStore().setAuth(ANN));
  expect([place(), written()]).toEqual(['/', '']);
});

test('only a user whose login has expired is brought back', async () => {
  // An expired login keeps the place in `redirect`, whereas the log-out below must end at a bare
  // `/login`.
  await act(async () => getAuthStore().expireToken(ANN.token));
  expect(place()).toBe(`/login?redirect=${encodeURIComponent('/home?skillId=tea')}`);
  await act(async () => {
    getAuthStore().setAuth(ANN);
    await router.navigate('/home?skillId=tea');
  });
  await act(async () => getAuthStore().logout());
  expect(place()).toBe('/login');
});
