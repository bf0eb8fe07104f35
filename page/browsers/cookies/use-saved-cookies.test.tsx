// @vitest-environment jsdom
import { QueryClientProvider } from '@tanstack/react-query';
import { createRoot } from 'react-dom/client';
import { expect, test, vi } from 'vitest';
import { queryClient } from '#page/foundation/query-client.ts';
import { heldAnswer, settle, startServices } from '#page/testing/services.ts';
import { useSavedCookies } from './use-saved-cookies.ts';

const onChange = vi.fn();

function Cookies() {
  const { domains } = useSavedCookies(onChange);
  return domains.map(({ domain }) => domain);
}

test('cookies that load after the open browser was found aren’t taken for new ones', async () => {
  const loading = heldAnswer();
  const services = startServices({
    'GET /browser/status': { is_open: true },
    'GET /browser/cookies': () => loading.promise,
  });
  const root = createRoot(document.body);
  root.render(
    <QueryClientProvider client={queryClient}>
      <Cookies />
    </QueryClientProvider>,
  );
  // An open browser is checked again and again.
  await vi.waitFor(() => expect(services.requestsTo('GET /browser/status')).toHaveLength(2));
  const cookies = { success: true, domains: [{ domain: 'tea.test', cookie_count: 3 }] };
  services.answer('GET /browser/cookies', cookies);
  loading.give(cookies);
  await vi.waitFor(() => expect(document.body.textContent).toBe('tea.test'));

  services.answer('GET /browser/status', { is_open: false });
  const loads = services.requestsTo('GET /browser/cookies').length;
  await vi.waitFor(
    () => expect(services.requestsTo('GET /browser/cookies').length).toBeGreaterThan(loads),
    { timeout: 3000 },
  );
  await settle();
  expect(onChange).not.toHaveBeenCalled();
  root.unmount();
});
