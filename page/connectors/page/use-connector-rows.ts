/*
 * Joins the sources of connectors into one list of rows and tells whether that list is complete,
 * still loading or partly failed. The queries deliver the data, a memo builds the rows from it,
 * and a refresh reloads the capabilities of the server before the queries. The count is derived
 * from the same hook, so it agrees with the list.
 */
import { useQueryClient } from '@tanstack/react-query';
import { useMemo, useState } from 'react';
import { useTranslation } from 'react-i18next';
import type { UserConnector } from '#api/cloud.ts';
import { useAuthStore } from '#page/foundation/account/auth-store.ts';
import { hasFailed } from '#page/foundation/query-client.ts';
import { answerInTime } from '#page/foundation/requests/answer-in-time.ts';
import { getServerCapabilitiesStore } from '#page/run-engine/models/index.ts';
import { useBuiltInConnectors } from '../built-in/use-built-in-connectors.ts';
import { clearGatewayProviderCache } from '../gateway/gateway-client.ts';
import { customServersQuery, useConnectorSources } from '../sources.ts';
import { buildConnectorRows } from './connector-rows.ts';

/**
 * Typed as never[], so that this one empty list can stand in for providers, built-in connectors
 * and servers alike.
 */
const NONE: never[] = [];

export type ConnectorLists = ReturnType<typeof useConnectorRows>;

/** The user's connectors of every kind. */
export function useConnectorRows() {
  const { t } = useTranslation();
  const { hasGateway, isGatewayKnown, providers, catalogue, builtIn, servers } =
    useConnectorSources();
  const { installed, configsLoading, fetchInstalled, handleUninstall } =
    useBuiltInConnectors(builtIn);
  const client = useQueryClient();
  const email = useAuthStore((state) => state.email);
  const [isRefreshing, setIsRefreshing] = useState(false);
  const rows = useMemo(
    () =>
      buildConnectorRows({
        providers: providers.data ?? NONE,
        // Until the settings are there, nobody knows whether they are connected.
        builtIn: configsLoading ? NONE : builtIn,
        installed,
        servers: servers.data ?? NONE,
        hasGateway,
      }),
    [providers.data, configsLoading, builtIn, installed, servers.data, hasGateway],
  );
  // Without a gateway the query for providers is disabled and never counts as fetched, so it is
  // awaited only if there is one. A false hasGateway means nothing until isGatewayKnown is true,
  // hence the first condition. A failed query counts as fetched too, which ends the loading and
  // leaves the rest to the error text.
  const isLoading =
    !isGatewayKnown ||
    (hasGateway && !providers.isFetched) ||
    !catalogue.isFetched ||
    configsLoading ||
    !servers.isFetched;

  /** Returns the servers that the user added. */
  async function refresh(): Promise<UserConnector[]> {
    setIsRefreshing(true);
    // Invalidating the queries doesn't touch this separate cache, so it is cleared before they
    // reload.
    clearGatewayProviderCache();
    // After an outage the cloud may have its gateway again.
    const reload = getServerCapabilitiesStore()
      .fetchCapabilities()
      .then(() => client.invalidateQueries({ queryKey: ['connectors'] }));
    // A service that never answers must not keep the user from trying again.
    await answerInTime(reload).catch(() => {});
    setIsRefreshing(false);
    // Read from the cache of the query, so after a failure or a timeout this is the list from
    // before, or an empty one if none was ever loaded.
    return client.getQueryData(customServersQuery(email).queryKey) ?? [];
  }

  // Only the first failure is told. If both the catalogue and the servers failed, the text is
  // about the built-in connectors.
  function errorText(): string | undefined {
    if (hasFailed(catalogue)) return t('connectors.load-built-in-failed');
    if (hasFailed(servers)) return t('connectors.load-custom-failed');
    return hasFailed(providers) ? t('connectors.load-gateway-failed') : undefined;
  }

  return {
    rows,
    builtIn,
    installed,
    hasGateway,
    isGatewayKnown,
    isLoading,
    isRefreshing,
    error: errorText(),
    refresh,
    fetchInstalled,
    handleUninstall,
  };
}

/** How many there are; undefined while that isn't known. */
export function useConnectorCount(): number | undefined {
  const { rows, isLoading, error } = useConnectorRows();
  // An error withholds the number even when some rows are there, because the failed source would
  // be missing from it.
  return isLoading || error ? undefined : rows.length;
}
