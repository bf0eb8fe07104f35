import { useQueries, useQuery } from '@tanstack/react-query';
import { useEffect } from 'react';
import { useStore } from 'zustand';
import type { ConfigEntry, UserConnector } from '#api/cloud.ts';
import { useAuthStore } from '#page/foundation/account/auth-store.ts';
import { cloudGet } from '#page/foundation/requests/cloud.ts';
import { listOf } from '#page/foundation/requests/service-response.ts';
import { buildConnectorToken } from '#page/kit/rich-text.ts';
import {
  getServerCapabilitiesStore,
  serverCapabilitiesStore,
} from '#page/run-engine/models/server-capabilities.ts';
import { fetchConnectedGatewayProviders, listInstalledConnectors } from './connectors.ts';
import type { PickerItem } from './picker-list.tsx';

const ENABLED = 1;

/** Everything the user has connected. A source that can't be reached counts as empty. */
export function useConnectors() {
  const email = useAuthStore((state) => state.email);
  useEffect(() => void getServerCapabilitiesStore().fetchCapabilities(), []);
  const hasGateway = useStore(
    serverCapabilitiesStore,
    ({ status, isConnectorGatewayEnabled }) => status === 'ready' && isConnectorGatewayEnabled(),
  );
  const gateway = useQuery({
    queryKey: ['connectors', email, 'gateway'],
    queryFn: fetchConnectedGatewayProviders,
    enabled: hasGateway,
    retry: false,
  });
  const [catalogue, settings, servers] = useQueries({
    queries: [
      {
        queryKey: ['connectors', email, 'built-in'],
        queryFn: async () => Object.keys((await cloudGet('/api/v1/config/info')) ?? {}),
        retry: false,
      },
      {
        queryKey: ['connectors', email, 'settings'],
        queryFn: async () => listOf<ConfigEntry>(await cloudGet('/api/v1/configs')),
        retry: false,
      },
      {
        queryKey: ['connectors', email, 'own'],
        queryFn: async () => listOf<UserConnector>(await cloudGet('/api/v1/mcp/users')),
        retry: false,
      },
    ],
  });

  const open = (hasGateway && gateway.data) || [];
  const builtIn = listInstalledConnectors(catalogue.data ?? [], settings.data ?? [], hasGateway);
  const own = (servers.data ?? []).filter(({ status }) => Number(status) === ENABLED);
  return {
    isLoading: catalogue.isPending || settings.isPending || servers.isPending,
    open: open.map(({ service, displayName, iconUrl }) =>
      toItem(`open-${service}`, displayName || service, iconUrl),
    ),
    builtIn: builtIn.map((key) => toItem(`builtin-${key}`, key)),
    own: own.map(({ id, mcp_name }) => toItem(`user-${id}`, mcp_name)),
  };
}

function toItem(id: string, name: string, iconUrl?: string): PickerItem {
  return { id, name, token: buildConnectorToken(name), iconUrl };
}
