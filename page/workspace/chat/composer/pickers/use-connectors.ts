/*
 * Brings the gateway's providers, the built-in connectors and the user's own servers into one
 * shape for the picker. The sources are narrowed first and then turned into items, and they stay
 * separate so that the picker can group them.
 */
import {
  gatewayProviderName,
  isBuiltInConnectorVisible,
  isConnectorEnabled,
  SEARCH_KEY,
  useBuiltInConnectors,
  useConnectorSources,
} from '#page/connectors/index.ts';
import { brandIconFor } from '#page/kit/brand-icons/index.ts';
import { buildConnectorToken } from '#page/kit/rich-text.ts';
import type { PickerItem } from './picker-list.tsx';

/** Everything the user has connected. A source that can't be reached counts as empty. */
export function useConnectors() {
  const { hasGateway, providers, catalogue, builtIn, servers } = useConnectorSources();
  const { installed, configsLoading } = useBuiltInConnectors(builtIn);
  // Empty without a gateway, and also until the providers' data is there.
  const open = (hasGateway && providers.data) || [];
  // Every run has the web search.
  const usable = builtIn.filter(
    ({ key }) => key !== SEARCH_KEY && installed[key] && isBuiltInConnectorVisible(key, hasGateway),
  );
  const own = (servers.data ?? []).filter(isConnectorEnabled);
  // One source that is still loading marks the whole result as loading, so the groups don't appear
  // one by one.
  return {
    isLoading: catalogue.isPending || configsLoading || servers.isPending || providers.isLoading,
    open: open.map((provider) =>
      toItem(`open-${provider.service}`, gatewayProviderName(provider), provider.iconUrl),
    ),
    builtIn: usable.map(({ key, name }) => toItem(`builtin-${key}`, name, brandIconFor(key))),
    own: own.map(({ id, mcp_name }) => toItem(`user-${id}`, mcp_name)),
  };
}

/**
 * Callers prefix the ID with the source, so equal keys from two sources don't clash. The token is
 * built from the name, not the ID.
 */
function toItem(id: string, name: string, iconUrl?: string): PickerItem {
  return { id, name, token: buildConnectorToken(name), iconUrl };
}
