import type { ConfigEntry, ConnectorProvider } from '#api/cloud.ts';
import { cloudGet } from '#page/foundation/requests/cloud.ts';

const PAGE_SIZE = 60;

/**
 * The services that the user has connected through the cloud. Connected ones are listed first
 * there.
 */
export async function fetchConnectedGatewayProviders(): Promise<ConnectorProvider[]> {
  const ask = (page: number) =>
    cloudGet('/api/v1/connectors/providers', { page, page_size: PAGE_SIZE });
  const first = await ask(1);
  const providers = [...first.providers];
  const pages = Math.ceil(first.connected_count / (first.page_size || PAGE_SIZE));
  for (let page = 2; page <= pages; page++) providers.push(...(await ask(page)).providers);
  return [...new Map(providers.map((provider) => [provider.service, provider])).values()].filter(
    ({ connection }) => connection?.configured && !connection.virtual,
  );
}

/** Not listed as built-in connectors, because every run has them. */
const HIDDEN_CONFIG_INFO_KEYS = ['Search', 'RAG'];
/** These also require the user to have signed in. */
const SIGN_IN_SETTINGS: Record<string, string> = {
  'google calendar': 'GOOGLE_REFRESH_TOKEN',
  linkedin: 'LINKEDIN_ACCESS_TOKEN',
};

/** The backend's connectors that the user has set up. */
export function listInstalledConnectors(
  keys: readonly string[],
  settings: readonly ConfigEntry[],
  isGatewayEnabled: boolean,
): string[] {
  return keys.filter((key) => {
    const group = key.trim().toLowerCase();
    // The gateway offers Slack as well.
    if (HIDDEN_CONFIG_INFO_KEYS.includes(key) || (isGatewayEnabled && group === 'slack')) {
      return false;
    }
    const signIn = SIGN_IN_SETTINGS[group];
    return settings.some(
      ({ config_group, config_name, config_value }) =>
        config_group.toLowerCase() === key.toLowerCase() &&
        (!signIn || (config_name === signIn && config_value !== '')),
    );
  });
}
