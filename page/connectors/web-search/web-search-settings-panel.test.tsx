// @vitest-environment jsdom
import { QueryClientProvider } from '@tanstack/react-query';
import { act } from 'react';
import { createRoot } from 'react-dom/client';
import { expect, test, vi } from 'vitest';
import { authStore } from '#page/foundation/account/auth-store.ts';
import { queryClient } from '#page/foundation/query-client.ts';
import '#page/foundation/texts/translation.ts';
import { refusal, settle, startServices } from '#page/testing/services.ts';
import { WebSearchSettingsPanel } from './web-search-settings-panel.tsx';

test('saving after a failed load keeps the stored keys', async () => {
  vi.stubGlobal('IS_REACT_ACT_ENVIRONMENT', true);
  vi.stubGlobal(
    'ResizeObserver',
    class {
      observe() {}
      unobserve() {}
      disconnect() {}
    },
  );
  authStore.setState({ email: 'ann@example.test', token: 't', modelType: 'custom' });
  const services = startServices({ 'GET /api/v1/configs': () => refusal('Busy') });
  const root = createRoot(document.body.appendChild(document.createElement('div')));
  await act(async () => {
    root.render(
      <QueryClientProvider client={queryClient}>
        <WebSearchSettingsPanel onConfigured={() => {}} />
      </QueryClientProvider>,
    );
    await settle();
  });

  services.answer('GET /api/v1/configs', [
    { id: 1, config_group: 'Search', config_name: 'GOOGLE_API_KEY', config_value: 'stored' },
  ]);
  services.answer('POST /api/v1/configs', { id: 2 });
  services.answer('DELETE /api/v1/configs/{configId}', {});
  await act(async () => {
    document.querySelector<HTMLElement>('[role=switch]')?.click();
  });
  await act(async () => {
    document.querySelector<HTMLElement>('[type=submit]')?.click();
    await settle();
  });
  expect(services.names.filter((name) => !name.startsWith('GET'))).toEqual([
    'POST /api/v1/configs',
  ]);
  await act(() => root.unmount());
});
