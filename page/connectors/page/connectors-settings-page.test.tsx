// @vitest-environment jsdom
import { QueryClientProvider } from '@tanstack/react-query';
import { createRoot } from 'react-dom/client';
import { createMemoryRouter, RouterProvider } from 'react-router';
import { expect, test, vi } from 'vitest';
import { authStore } from '#page/foundation/account/auth-store.ts';
import { queryClient } from '#page/foundation/query-client.ts';
import '#page/foundation/texts/translation.ts';
import { serverCapabilitiesStore } from '#page/run-engine/models/index.ts';
import { writeInto } from '#page/testing/components.ts';
import { heldAnswer, settle, startServices } from '#page/testing/services.ts';
import ConnectorsSettingsPage from './connectors-settings-page.tsx';

/**
 * The target has the form of a row id, such as `builtin:First`.
 */
const addressOf = (target: string) =>
  `/home?section=settings&tab=connectors&connectorView=add&connectorTarget=${target}`;
/**
 * Looks at the document on each call, so it can be polled; undefined as long as there is no
 * heading.
 */
const heading = () => document.querySelector('h1')?.textContent;

/**
 * Account, query cache and server capabilities are shared by all tests, so they are reset before
 * the page renders and answers from an earlier test are not reused. Each test unmounts the
 * returned root at its end, or the next one could find the old page's heading first.
 */
function openPage(address: string) {
  authStore.setState({ email: 'ann@example.test', token: 't' });
  queryClient.clear();
  serverCapabilitiesStore.setState({ status: 'idle' });
  const router = createMemoryRouter([{ path: '*', element: <ConnectorsSettingsPage /> }], {
    initialEntries: [address],
  });
  const root = createRoot(document.body.appendChild(document.createElement('div')));
  root.render(
    <QueryClientProvider client={queryClient}>
      <RouterProvider router={router} />
    </QueryClientProvider>,
  );
  return { router, root };
}

test('an installation that ends late leaves the form of the next connector open', async () => {
  // Keeps the request to save open until `give` is called, so that the user can move on in
  // between.
  const saving = heldAnswer();
  // With this value stored for `First`, the test submits the form without typing. Its id is the 1
  // in the awaited `PUT /api/v1/configs/1`.
  const entry = { id: 1, config_group: 'First', config_name: 'FIRST_KEY', config_value: 'key' };
  const services = startServices({
    'GET /api/v1/server/capabilities': {},
    'GET /api/v1/config/info': { First: { env_vars: ['FIRST_KEY'] }, Next: { env_vars: ['KEY'] } },
    'GET /api/v1/configs': [entry],
    'GET /api/v1/mcp/users': { items: [] },
    'PUT /api/v1/configs/{configId}': () => saving.promise,
  });
  const { router, root } = openPage(addressOf('builtin:First'));
  await vi.waitFor(() => expect(heading()).toBe('First'));
  document.querySelector<HTMLElement>('[type=submit]')?.click();
  // The installation has to be under way before the page moves on; otherwise there would be no
  // late ending to test.
  await vi.waitFor(() => expect(services.names).toContain('PUT /api/v1/configs/1'));
  await router.navigate(addressOf('builtin:Next'));
  await vi.waitFor(() => expect(heading()).toBe('Next'));

  // Taken before the answer is given, so the wait below needs at least one further load of the
  // servers.
  const loads = services.requestsTo('GET /api/v1/mcp/users').length;
  saving.give({});
  await vi.waitFor(() =>
    expect(services.requestsTo('GET /api/v1/mcp/users').length).toBeGreaterThan(loads),
  );
  // The heading is `Next` already, so an early check would pass without proving anything. First
  // all fetches and whatever follows them must be over.
  await vi.waitFor(() => expect(queryClient.isFetching()).toBe(0));
  await settle();
  expect(heading()).toBe('Next');
  root.unmount();
});

test('what is built in is not taken for a service of a similar name, unless that is to be added', async () => {
  // The name of this service begins like that of the built-in connector. The `builtin:` address
  // must still lead to the built-in one, while the `open:` address, which equals no service id
  // exactly, must reach this service.
  const suite = { service: 'lark_suite', displayName: 'Lark Suite' };
  startServices({
    'GET /api/v1/server/capabilities': { features: { connector_gateway: { enabled: true } } },
    'GET /api/v1/config/info': { Lark: { env_vars: ['LARK_KEY'] } },
    'GET /api/v1/configs': [],
    'GET /api/v1/mcp/users': { items: [] },
    'GET /api/v1/connectors/providers': { enabled: true, total_pages: 1, providers: [suite] },
  });
  const { router, root } = openPage(addressOf('builtin:Lark'));
  await vi.waitFor(() => expect(heading()).toBe('Lark'));
  await router.navigate(addressOf('open:Lark'));
  await vi.waitFor(() => expect(heading()).toBe('Lark Suite'));
  root.unmount();
});

test('a page with a half-written server asks before it is left', async () => {
  startServices({
    'GET /api/v1/server/capabilities': {},
    'GET /api/v1/config/info': {},
    'GET /api/v1/configs': [],
    'GET /api/v1/mcp/users': { items: [] },
  });
  const { root } = openPage(
    '/home?section=settings&tab=connectors&connectorView=add&connectorAdd=remote',
  );
  // Throwing makes `waitFor` try again until the field is there.
  const field = await vi.waitFor(() => {
    const found = document.querySelector('input[inputmode=url]');
    if (!found) throw new Error('The form has not loaded');
    return found as HTMLInputElement;
  });
  // `dispatchEvent` returns false when a listener has called `preventDefault`, so the negation is
  // true when the page wants to ask. Without `cancelable` that call would have no effect, and the
  // result would always be false.
  const asks = () => !window.dispatchEvent(new Event('beforeunload', { cancelable: true }));
  expect(asks()).toBe(false);
  // An unfinished address is enough, since any unsaved input should be protected, valid or not.
  writeInto(field, 'https:');
  await vi.waitFor(() => expect(asks()).toBe(true));
  // The listener has to go with the page, or the browser would go on asking after the form is
  // closed.
  root.unmount();
  await vi.waitFor(() => expect(asks()).toBe(false));
});
