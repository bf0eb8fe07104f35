/*
 * Tests how catalogue pages are cached and how connected services are gathered, by counting the
 * requests that reach the test services. Each test starts with new services and a raised cache
 * generation. Afterwards the real clock is back and the query client is empty, so no page or faked
 * date leaks into the next test.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { queryClient } from '#page/foundation/query-client.ts';
import { type Services, startServices } from '#page/testing/services.ts';
import {
  clearGatewayProviderCache,
  fetchConnectedGatewayProviders,
  getCachedGatewayProviders,
  listGatewayProviders,
} from './gateway-client.ts';

const LIST = 'GET /api/v1/connectors/providers';
const connected = { configured: true };
let services: Services;

beforeEach(() => {
  services = startServices({ [LIST]: { enabled: true, providers: [{ service: 'tea' }] } });
  clearGatewayProviderCache();
});
afterEach(() => {
  vi.useRealTimers();
  queryClient.clear();
});

test('a page is requested once a minute, unless a connection has changed', async () => {
  // Freshness is judged by the date, so only that is faked. Promises and real timers go on
  // working.
  vi.useFakeTimers({ toFake: ['Date'] });
  const ask = (query: string) => listGatewayProviders({ pageSize: 60, query });
  await Promise.all([
    ask(' tea '),
    ask('tea'),
    listGatewayProviders({ pageSize: 60, query: 'tea' }),
  ]);
  await ask('tea');
  expect(services.requestsTo(LIST).map(({ query }) => query)).toEqual([
    { page: '1', page_size: '60', q: 'tea' },
  ]);
  expect(getCachedGatewayProviders({ pageSize: 60, query: 'tea' })).toMatchObject({
    filtered_count: 1,
    connected_count: 0,
    total_pages: 1,
  });

  // At exactly 60,000 ms a page already counts as stale. The three requests are one for the first
  // four calls, one after this minute and one after the clearing.
  vi.advanceTimersByTime(60_000);
  expect(getCachedGatewayProviders({ pageSize: 60, query: 'tea' })).toBeUndefined();
  await ask('tea');
  clearGatewayProviderCache();
  await ask('tea');
  expect(services.requestsTo(LIST)).toHaveLength(3);
});

test('connected services are collected from all pages, without duplicates', async () => {
  // With 61 connected at 60 a page, ceil(61 / 60) = 2 pages are read. "shared" keeps its place
  // from page 1 but takes its record from page 2.
  const page = (number: number) => ({
    connected_count: 61,
    page_size: 60,
    providers: [
      { service: `only ${number}`, connection: connected },
      { service: 'shared', displayName: `Page ${number}`, connection: connected },
      { service: 'in name only', connection: { ...connected, virtual: true } },
      { service: 'other', connection: null },
    ],
  });
  services.answer(LIST, ({ query }) => page(Number(query.page)));
  expect(await fetchConnectedGatewayProviders()).toMatchObject([
    { service: 'only 1' },
    { service: 'shared', displayName: 'Page 2' },
    { service: 'only 2' },
  ]);
  expect(services.requestsTo(LIST)).toHaveLength(2);
});
