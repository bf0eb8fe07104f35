export {
  type BuiltInConnector,
  isBuiltInConnectorVisible,
  SEARCH_KEY,
} from './built-in/built-in-connectors.ts';
export { configEntriesQuery, saveConfigEntry } from './built-in/config-entries.ts';
export { installBuiltInConnector } from './built-in/install.ts';
export { useBuiltInConnectors } from './built-in/use-built-in-connectors.ts';
export { isConnectorEnabled } from './custom/custom-servers.ts';
export { fetchMcpServers } from './custom/mcp-servers.ts';
export { fetchConnectedGatewayProviders } from './gateway/gateway-client.ts';
export { gatewayProviderName } from './gateway/gateway-provider.ts';
export { ConnectorListSidebar } from './navigation/connector-list-sidebar.tsx';
export { ConnectorsNavigationProvider } from './navigation/connectors-navigation.tsx';
export { useConnectorCount } from './page/use-connector-rows.ts';
export { useConnectorSources, useGatewayProviders } from './sources.ts';

/** The form for a built-in connector's values. */
export const loadBuiltInProfile = () => import('./catalogue/built-in-profile.tsx');
/**
 * The import runs when this is called, not when the index is read, so this line alone doesn't make
 * importers load the settings page up front. Later calls get the module that is already loaded.
 * The promise rejects if loading fails, and nothing here catches that, so the caller has to.
 */
export const loadConnectorsSettings = () => import('./page/connectors-settings-page.tsx');
