// @vitest-environment jsdom
import { QueryClientProvider } from '@tanstack/react-query';
import { expect, test } from 'vitest';
import { authStore } from '#page/foundation/account/auth-store.ts';
import { queryClient } from '#page/foundation/query-client.ts';
import { translate } from '#page/foundation/texts/translation.ts';
import { showComponents } from '#page/testing/components.ts';
import { refusal, startServices } from '#page/testing/services.ts';
import { WebSearchSettingsPanel } from './web-search-settings-panel.tsx';

test('saving after a failed load keeps the stored keys', async () => {
  authStore.setState({ email: 'ann@example.test', token: 't', modelType: 'custom' });
  const services = startServices({ 'GET /api/v1/configs': () => refusal('Busy') });
  const { render, press, run } = showComponents();
  await render(
    <QueryClientProvider client={queryClient}>
      <WebSearchSettingsPanel onConfigured={() => {}} />
    </QueryClientProvider>,
  );
  services.answer('GET /api/v1/configs', [
    { id: 1, config_group: 'Search', config_name: 'GOOGLE_API_KEY', config_value: 'stored' },
  ]);
  services.answer('POST /api/v1/configs', { id: 2 });
  services.answer('DELETE /api/v1/configs/{configId}', {});
  await run(() => document.querySelector<HTMLElement>('[role=switch]')?.click());
  await press(translate('setting.save-changes'));
  expect(services.names.filter((name) => !name.startsWith('GET'))).toEqual([
    'POST /api/v1/configs',
  ]);
});
