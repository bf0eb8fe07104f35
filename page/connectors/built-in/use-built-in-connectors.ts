import { useQuery, useQueryClient } from '@tanstack/react-query';
import { useEffect, useMemo } from 'react';
import { useStore } from 'zustand';
import type { ConfigEntry } from '#api/cloud.ts';
import { useAuthStore } from '#page/foundation/account/auth-store.ts';
import { serverCapabilitiesStore } from '#page/run-engine/models/index.ts';
import { isWebSearchConfigured, needsOwnSearchKeys } from '#page/run-engine/search-settings.ts';
import { type BuiltInConnector, isInstalled, SEARCH_KEY } from './built-in-connectors.ts';
import { configEntriesQuery } from './config-entries.ts';
import { uninstallBuiltInConnector } from './install.ts';
import { listenForSignIns } from './sign-in.ts';

const NONE: ConfigEntry[] = [];

/** Which of these connectors the user has set up, and what can be done with them. */
export function useBuiltInConnectors(connectors: readonly BuiltInConnector[]) {
  const email = useAuthStore((state) => state.email);
  const client = useQueryClient();
  const query = configEntriesQuery(email);
  const { data: configs = NONE, isFetched } = useQuery(query);
  // One may have been begun before a reload.
  useEffect(listenForSignIns, []);
  const needsSearchKeys = useNeedsOwnSearchKeys();
  const isCloudAway = useIsCloudAway();
  const installed = useMemo(() => {
    const hasSearch = isWebSearchConfigured(configs) || !(needsSearchKeys || isCloudAway);
    return Object.fromEntries(
      connectors.map(({ key }) => [
        key,
        key === SEARCH_KEY ? hasSearch : isInstalled(key, configs),
      ]),
    );
  }, [connectors, configs, needsSearchKeys, isCloudAway]);
  /** Never throws. After a failure, the known values stay. */
  const fetchInstalled = () => client.invalidateQueries({ queryKey: query.queryKey });

  return {
    /** By key. */
    installed,
    configsLoading: !isFetched,
    fetchInstalled,
    /** Throws if it couldn't be removed entirely; it stays listed then. */
    handleUninstall: (connector: BuiltInConnector) =>
      uninstallBuiltInConnector(connector).finally(fetchInstalled),
  };
}

/** Whether the cloud last gave no answer to what it offers. */
export function useIsCloudAway(): boolean {
  return useStore(serverCapabilitiesStore, ({ error }) => error !== null);
}

/** Whether the web search works only with the user's own keys. */
export function useNeedsOwnSearchKeys(): boolean {
  const modelType = useAuthStore((state) => state.modelType);
  return useStore(serverCapabilitiesStore, ({ capabilities }) =>
    needsOwnSearchKeys(modelType, capabilities),
  );
}
