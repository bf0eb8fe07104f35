// @vitest-environment jsdom
import { QueryClientProvider } from '@tanstack/react-query';
import { createRoot } from 'react-dom/client';
import { expect, test, vi } from 'vitest';
import { queryClient } from '#page/foundation/query-client.ts';
import { heldAnswer, settle, startServices } from '#page/testing/services.ts';
import { groupCookies } from './cookie-groups.ts';
import { useSavedCookies } from './use-saved-cookies.ts';

const onChange = vi.fn();

function Cookies() {
  const { domains, removeGroup } = useSavedCookies(onChange);
  return groupCookies(domains).map((group) => (
    <button type="button" key={group.mainDomain} onClick={() => removeGroup(group)}>
      {group.mainDomain}
    </button>
  ));
}

test('cookies that load after the open browser was found aren’t new, and a site’s go with its subdomains’', async () => {
  const loading = heldAnswer();
  const services = startServices({
    'GET /browser/status': { is_open: true },
    'GET /browser/cookies': () => loading.promise,
    'DELETE /browser/cookies/{domain}': { success: true },
  });
  const root = createRoot(document.body);
  root.render(
    <QueryClientProvider client={queryClient}>
      <Cookies />
    </QueryClientProvider>,
  );
  // An open browser is checked again and again.
  await vi.waitFor(() => expect(services.requestsTo('GET /browser/status')).toHaveLength(2));
  const domains = ['tea.test', 'www.tea.test'].map((domain) => ({ domain, cookie_count: 3 }));
  const cookies = { success: true, domains };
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

  document.querySelector('button')?.click();
  await vi.waitFor(() =>
    expect(services.names.filter((name) => name.startsWith('DELETE'))).toEqual(
      domains.map(({ domain }) => `DELETE /browser/cookies/${domain}`),
    ),
  );
  root.unmount();
});
