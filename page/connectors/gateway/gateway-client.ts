import type {
  GatewayAuthorization,
  GatewayProvider,
  GatewayProviders,
} from '#api/connector-gateway.ts';
import { getAuthStore } from '#page/foundation/account/auth-store.ts';
import { queryClient } from '#page/foundation/query-client.ts';
import { cloudDelete, cloudGet, cloudPost, cloudPut } from '#page/foundation/requests/cloud.ts';
import { at } from '#page/foundation/requests/paths.ts';
import { requireSuccess } from '../require-success.ts';
import { isGatewayProviderConnected } from './gateway-provider.ts';

/** How long a page of the catalogue is shown without asking again. */
const PAGE_FRESH_MS = 60_000;
const DEFAULT_PAGE_SIZE = 24;
/** Every list of the catalogue reads pages of this size, so that they share them. */
export const CATALOGUE_PAGE_SIZE = 60;

export interface GatewayPageQuery {
  page?: number;
  pageSize?: number;
  query?: string;
}

/** Part of every cache key, so that pages from before the last change are never used again. */
let generation = 0;

function pageKey({ page = 1, pageSize = DEFAULT_PAGE_SIZE, query = '' }: GatewayPageQuery) {
  const { sessionNumber } = getAuthStore();
  return ['gateway-providers', generation, sessionNumber, page, pageSize, query.trim()] as const;
}

/** Callers that ask for the same page at the same time share one request. */
export function listGatewayProviders(
  asked: GatewayPageQuery = {},
  { bypassCache = false } = {},
): Promise<GatewayProviders> {
  const queryKey = pageKey(asked);
  const [, , , page, page_size, q] = queryKey;
  return queryClient.fetchQuery({
    queryKey,
    queryFn: async () => {
      const answer = await cloudGet('/api/v1/connectors/providers', {
        page,
        page_size,
        ...(q && { q }),
      });
      return normalizePage(answer, page, page_size);
    },
    staleTime: bypassCache ? 0 : PAGE_FRESH_MS,
  });
}

/** The page if it is known and fresh. */
export function getCachedGatewayProviders(asked: GatewayPageQuery): GatewayProviders | undefined {
  const page = queryClient.getQueryCache().find<GatewayProviders>({ queryKey: pageKey(asked) });
  return page?.isStaleByTime(PAGE_FRESH_MS) ? undefined : page?.state.data;
}

/** Call after each change of a connection, before lists are read again. */
export function clearGatewayProviderCache(): void {
  generation += 1;
}

function normalizePage(
  answer: Partial<GatewayProviders> | null,
  askedPage: number,
  askedSize: number,
): GatewayProviders {
  const given = answer ?? {};
  const numberOr = (value: unknown, otherwise: number) =>
    typeof value === 'number' ? value : otherwise;
  const providers = Array.isArray(given.providers) ? given.providers : [];
  const provider_count = numberOr(given.provider_count, providers.length);
  const filtered_count = numberOr(given.filtered_count, provider_count);
  const page_size = numberOr(given.page_size, askedSize);
  return {
    enabled: given.enabled === true,
    provider_count,
    filtered_count,
    connected_count: numberOr(given.connected_count, 0),
    page: numberOr(given.page, askedPage),
    page_size,
    total_pages: numberOr(given.total_pages, Math.max(1, Math.ceil(filtered_count / page_size))),
    providers,
  };
}

/**
 * The services that the user has connected, as it is now: some are connected on pages elsewhere. The gateway
 * lists them before all others.
 */
export async function fetchConnectedGatewayProviders(): Promise<GatewayProvider[]> {
  const now = { bypassCache: true };
  const first = await listGatewayProviders({ pageSize: CATALOGUE_PAGE_SIZE }, now);
  const pageSize = first.page_size || CATALOGUE_PAGE_SIZE;
  const pages = Math.ceil(first.connected_count / pageSize);
  const providers = [...first.providers];
  for (let page = 2; page <= pages; page += 1) {
    providers.push(...(await listGatewayProviders({ page, pageSize }, now)).providers);
  }
  return uniqueProviders(providers).filter(isGatewayProviderConnected);
}

/** The latest record of each service, in the order in which the services came. */
export function uniqueProviders(providers: GatewayProvider[]): GatewayProvider[] {
  return [...new Map(providers.map((provider) => [provider.service, provider])).values()];
}

/** Always asks, for the connection as it is now. */
export async function getGatewayProvider(service: string): Promise<GatewayProvider | undefined> {
  const answer = await cloudGet(at('/api/v1/connectors/providers/{service}', { service }));
  return answer?.provider;
}

export async function saveGatewayConnection(
  service: string,
  auth_type: string,
  values: Record<string, string>,
): Promise<void> {
  const path = at('/api/v1/connectors/connections/{service}', { service });
  requireSuccess(await cloudPut(path, { auth_type, values }));
}

export async function deleteGatewayConnection({
  service,
  connection,
}: GatewayProvider): Promise<void> {
  const path = at('/api/v1/connectors/connections/{service}', { service });
  const connection_name = connection?.connectionName;
  requireSuccess(await cloudDelete(path, connection_name ? { connection_name } : undefined));
}

export async function startGatewayOAuth({
  service,
  connection,
}: GatewayProvider): Promise<GatewayAuthorization> {
  const connection_name = connection?.connectionName;
  const answer = requireSuccess(
    await cloudPost('/api/v1/connectors/oauth/authorizations', {
      service,
      ...(connection_name && { connection_name }),
    }),
  );
  return answer?.authorization ?? {};
}
