/*
 * Loads what the list of connectors is made of: the built-in catalogue, the user's own servers and
 * the services connected through the gateway. The first two are asked for directly, the third only
 * once the capabilities of the server say that there is a gateway. Those capabilities live in a
 * store outside the queries, which is fetched on mounting and again whenever the catalogue has
 * arrived.
 */
import { useQuery } from '@tanstack/react-query';
import { useEffect, useMemo } from 'react';
import { useTranslation } from 'react-i18next';
import { useStore } from 'zustand';
import { useAuthStore } from '#page/foundation/account/auth-store.ts';
import { UNTIL_ANSWERED } from '#page/foundation/query-client.ts';
import { cloudGet } from '#page/foundation/requests/cloud.ts';
import {
  getServerCapabilitiesStore,
  serverCapabilitiesStore,
} from '#page/run-engine/models/index.ts';
import { buildBuiltInConnectors } from './built-in/built-in-connectors.ts';
import { fetchRecords } from './custom/custom-servers.ts';
import { fetchConnectedGatewayProviders } from './gateway/gateway-client.ts';

/** The three kinds of connectors. When a request fails, the previous data stays. */
export function useConnectorSources() {
  const { t } = useTranslation();
  // Part of every key below, so that one account never sees the cached lists of another.
  const email = useAuthStore((state) => state.email);
  const { hasGateway, isGatewayKnown } = useConnectorGateway();
  const providers = useGatewayProviders();
  const catalogue = useQuery({
    queryKey: ['connectors', email, 'built-in'],
    queryFn: () => cloudGet('/api/v1/config/info'),
    retry: false,
    ...UNTIL_ANSWERED,
  });
  // After an outage, the cloud may have its gateway again.
  const { dataUpdatedAt } = catalogue;
  // dataUpdatedAt is 0 until the first data arrives, so this runs after each successful load of
  // the catalogue and not after a failure.
  useEffect(() => {
    if (dataUpdatedAt) void getServerCapabilitiesStore().fetchCapabilities();
  }, [dataUpdatedAt]);
  const servers = useQuery(customServersQuery(email));
  // Memoized because the rows are rebuilt whenever this list is a new object. A change of language
  // changes t and so renews the texts.
  const builtIn = useMemo(() => buildBuiltInConnectors(catalogue.data, t), [catalogue.data, t]);
  return { hasGateway, isGatewayKnown, providers, catalogue, builtIn, servers };
}

/** The services that the user has connected through the cloud. */
export function useGatewayProviders() {
  const email = useAuthStore((state) => state.email);
  const { hasGateway } = useConnectorGateway();
  return useQuery({
    queryKey: ['connectors', email, 'gateway'],
    queryFn: fetchConnectedGatewayProviders,
    enabled: hasGateway,
    retry: false,
    ...UNTIL_ANSWERED,
  });
}

/**
 * Shared with the refresh of the rows, which reads the cached list by this key. Both must keep
 * using the same one.
 */
export function customServersQuery(email: string | null) {
  return {
    queryKey: ['connectors', email, 'own'],
    queryFn: fetchRecords,
    retry: false,
    ...UNTIL_ANSWERED,
  } as const;
}

/** Whether the cloud connects services for its users; unknown until it has been asked. */
function useConnectorGateway() {
  // The void keeps the promise from being returned, as React would take it for a cleanup function.
  useEffect(() => void getServerCapabilitiesStore().fetchCapabilities(), []);
  const hasGateway = useStore(serverCapabilitiesStore, (state) =>
    state.isConnectorGatewayEnabled(),
  );
  // Tells a server without a gateway from one that hasn't answered yet; hasGateway alone can be
  // false in both cases.
  const isGatewayKnown = useStore(serverCapabilitiesStore, (state) => state.lastFetchedAt > 0);
  return { hasGateway, isGatewayKnown };
}
