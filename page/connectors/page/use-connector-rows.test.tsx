// @vitest-environment jsdom
import { QueryClientProvider } from '@tanstack/react-query';
import { expect, test, vi } from 'vitest';
import { authStore } from '#page/foundation/account/auth-store.ts';
import { queryClient } from '#page/foundation/query-client.ts';
import { showComponents } from '#page/testing/components.ts';
import { refusal, startServices } from '#page/testing/services.ts';
import { useConnectorCount } from './use-connector-rows.ts';

/**
 * The dash makes an undefined count visible in the text of the page.
 */
function Count() {
  return useConnectorCount() ?? '—';
}

test('after an outage of the cloud all connectors are counted, also those that it connects itself', async () => {
  // Only intervals are faked. Timeouts and promises run as usual, so answers can arrive while the
  // test decides when an interval has passed.
  vi.useFakeTimers({ toFake: ['setInterval', 'clearInterval'] });
  vi.spyOn(console, 'error').mockReturnValue();
  authStore.setState({ email: 'ann@example.test', token: 't' });
  let isAway = true;
  // The flag is read at each request, not when the route is set up. One assignment thus turns all
  // five routes from refusals into answers.
  const answer = (given: object) => () => (isAway ? refusal('Away', 503) : Response.json(given));
  startServices({
    'GET /api/v1/server/capabilities': answer({
      features: { connector_gateway: { enabled: true } },
    }),
    'GET /api/v1/connectors/providers': answer({
      providers: [{ service: 'notes', connection: { configured: true } }],
    }),
    'GET /api/v1/config/info': answer({}),
    'GET /api/v1/configs': answer([]),
    'GET /api/v1/mcp/users': answer({ items: [] }),
  });
  const { render, run } = showComponents();
  await render(
    <QueryClientProvider client={queryClient}>
      <Count />
    </QueryClientProvider>,
  );
  expect(document.body.textContent).toBe('—');
  // Nothing is rendered anew or clicked from here on, so the hook has to recover by itself.
  isAway = false;
  await run(() =>
    vi.waitFor(() => {
      // Repeated with every attempt, since one round of requests may only make the next one
      // possible.
      vi.advanceTimersByTime(10_000);
      // The service and the web search, which is always there.
      expect(document.body.textContent).toBe('2');
    }),
  );
});
