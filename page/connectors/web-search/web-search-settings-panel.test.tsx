// @vitest-environment jsdom
import { QueryClientProvider } from '@tanstack/react-query';
import { expect, test } from 'vitest';
import { authStore } from '#page/foundation/account/auth-store.ts';
import { queryClient } from '#page/foundation/query-client.ts';
import { translate } from '#page/foundation/texts/translation.ts';
import { showComponents } from '#page/testing/components.ts';
import { refusal, startServices } from '#page/testing/services.ts';
import { WebSearchSettingsPanel } from './web-search-settings-panel.tsx';

// In both cases the form starts without any stored key: once because the list was refused, once
// because it was still empty.
test.each([
  ['could not be loaded', () => refusal('Busy')],
  ['another tab has saved since', () => Response.json([])],
])('saving keeps keys that %s', async (_, listed) => {
  authStore.setState({ email: 'ann@example.test', token: 't', modelType: 'custom' });
  // The client is shared by the cases, and entries cached by one would hide the answer prepared
  // for the next.
  queryClient.clear();
  const services = startServices({ 'GET /api/v1/configs': listed });
  const { render, press, run } = showComponents();
  await render(
    <QueryClientProvider client={queryClient}>
      <WebSearchSettingsPanel onConfigured={() => {}} />
    </QueryClientProvider>,
  );
  // From now on the server has a key that the form has never seen. Saving the form's own empty
  // value would remove it.
  services.answer('GET /api/v1/configs', [
    { id: 1, config_group: 'Search', config_name: 'GOOGLE_API_KEY', config_value: 'stored' },
  ]);
  services.answer('POST /api/v1/configs', { id: 2 });
  services.answer('PUT /api/v1/configs/{configId}', {});
  // The switch is the only change, so all key fields count as untouched.
  await run(() => document.querySelector<HTMLElement>('[role=switch]')?.click());
  await press(translate('setting.save-changes'));
  const sent = services.asked.filter(({ method }) => method !== 'GET');
  // QUERIT_ENABLED isn't stored yet and is created, while the Google key is written back to its
  // entry 1 unchanged. The other two values are empty and have no entry, so nothing is sent for
  // them.
  expect(sent.map(({ name, body }) => [name, body?.config_name, body?.config_value])).toEqual([
    ['POST /api/v1/configs', 'QUERIT_ENABLED', 'true'],
    ['PUT /api/v1/configs/1', 'GOOGLE_API_KEY', 'stored'],
  ]);
});
