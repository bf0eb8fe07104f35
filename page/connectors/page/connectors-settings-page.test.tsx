// @vitest-environment jsdom
import { QueryClientProvider } from '@tanstack/react-query';
import { createRoot } from 'react-dom/client';
import { createMemoryRouter, RouterProvider } from 'react-router';
import { expect, test, vi } from 'vitest';
import { authStore } from '#page/foundation/account/auth-store.ts';
import { queryClient } from '#page/foundation/query-client.ts';
import '#page/foundation/texts/translation.ts';
import { heldAnswer, settle, startServices } from '#page/testing/services.ts';
import ConnectorsSettingsPage from './connectors-settings-page.tsx';

test('an installation that ends late leaves the form of the next connector open', async () => {
  authStore.setState({ email: 'ann@example.test', token: 't' });
  const saving = heldAnswer();
  const entry = { id: 1, config_group: 'First', config_name: 'FIRST_KEY', config_value: 'key' };
  const services = startServices({
    'GET /api/v1/server/capabilities': {},
    'GET /api/v1/config/info': { First: { env_vars: ['FIRST_KEY'] }, Next: { env_vars: ['KEY'] } },
    'GET /api/v1/configs': [entry],
    'GET /api/v1/mcp/users': { items: [] },
    'PUT /api/v1/configs/{configId}': () => saving.promise,
  });
  const addressOf = (key: string) =>
    `/home?section=settings&tab=connectors&connectorView=add&connectorTarget=builtin:${key}`;
  const router = createMemoryRouter([{ path: '*', element: <ConnectorsSettingsPage /> }], {
    initialEntries: [addressOf('First')],
  });
  const root = createRoot(document.body.appendChild(document.createElement('div')));
  root.render(
    <QueryClientProvider client={queryClient}>
      <RouterProvider router={router} />
    </QueryClientProvider>,
  );
  const heading = () => document.querySelector('h1')?.textContent;
  await vi.waitFor(() => expect(heading()).toBe('First'));
  document.querySelector<HTMLElement>('[type=submit]')?.click();
  await vi.waitFor(() => expect(services.names).toContain('PUT /api/v1/configs/1'));
  await router.navigate(addressOf('Next'));
  await vi.waitFor(() => expect(heading()).toBe('Next'));

  const loads = services.requestsTo('GET /api/v1/mcp/users').length;
  saving.give({});
  await vi.waitFor(() =>
    expect(services.requestsTo('GET /api/v1/mcp/users').length).toBeGreaterThan(loads),
  );
  await vi.waitFor(() => expect(queryClient.isFetching()).toBe(0));
  await settle();
  expect(heading()).toBe('Next');
  root.unmount();
});
