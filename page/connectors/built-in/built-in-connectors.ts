import type { ConfigEntry } from '#api/cloud.ts';
import { joinList } from '#page/foundation/texts/formats.ts';
import type { Translate } from '#page/foundation/texts/translation.ts';

/** An integration that the agent backend brings with it. */
export interface BuiltInConnector {
  /** Also the group of its settings. */
  key: string;
  name: string;
  /** Names of the values that it needs. */
  env_vars: string[];
  toolkit?: string;
  desc: string;
}

export const SEARCH_KEY = 'Search';
const SEARCH_VALUES = ['QUERIT_ENABLED', 'QUERIT_API_KEY', 'GOOGLE_API_KEY', 'SEARCH_ENGINE_ID'];
/** Catalogue entries that can't be connected. */
const HIDDEN_KEYS = ['RAG', 'X(Twitter)', 'WhatsApp', 'Reddit', 'Github'];

/** Builds the list from the cloud's catalogue, which may be malformed. Always includes the web search. */
export function buildBuiltInConnectors(catalogue: unknown, t: Translate): BuiltInConnector[] {
  const entries = Object.entries(Object(catalogue) as Record<string, Partial<BuiltInConnector>>);
  const connectors = entries
    .filter(([key]) => !HIDDEN_KEYS.includes(key))
    .map(([key, entry]): BuiltInConnector => {
      const env_vars = Array.isArray(entry?.env_vars) ? entry.env_vars : [];
      if (key === SEARCH_KEY) return searchConnector(t, entry?.toolkit);
      return {
        key,
        name: key,
        env_vars,
        toolkit: entry?.toolkit,
        desc: describe(key, env_vars, t),
      };
    });
  const hasSearch = connectors.some(({ key }) => key === SEARCH_KEY);
  return hasSearch ? connectors : [searchConnector(t), ...connectors];
}

function searchConnector(t: Translate, toolkit?: string): BuiltInConnector {
  return {
    key: SEARCH_KEY,
    name: t('connectors.web-search'),
    env_vars: SEARCH_VALUES,
    toolkit,
    desc: t('connectors.web-search-desc'),
  };
}

function describe(key: string, env_vars: string[], t: Translate): string {
  // In mirrored texts, the invisible marks keep the names in their order.
  const vars = env_vars.map((name) => `\u2068${name}\u2069`);
  if (vars.length > 0) return t('connectors.requires', { vars: joinList(vars) });
  if (key === 'Notion') return t('connectors.notion-desc');
  if (key === 'Google Calendar') return t('connectors.google-calendar-desc');
  return t('connectors.generic-desc', { name: key });
}

/** The gateway offers Slack as well. */
export function isBuiltInConnectorVisible(key: string, isGatewayEnabled: boolean): boolean {
  return !isGatewayEnabled || key.trim().toLowerCase() !== 'slack';
}

export function isOfConnector({ config_group }: ConfigEntry, key: string): boolean {
  return config_group?.toLowerCase() === key.toLowerCase();
}

/** The value that signing in yields. The others are useless without it. */
const SIGN_IN_VALUES: Record<string, string> = {
  'google calendar': 'GOOGLE_REFRESH_TOKEN',
  linkedin: 'LINKEDIN_ACCESS_TOKEN',
};

export function isGivenBySignIn(key: string, name: string): boolean {
  return SIGN_IN_VALUES[key.toLowerCase()] === name;
}

/** Whether the user has set it up. The web search has a rule of its own. */
export function isInstalled(key: string, configs: readonly ConfigEntry[]): boolean {
  const needed = SIGN_IN_VALUES[key.toLowerCase()];
  return configs.some(
    (entry) =>
      isOfConnector(entry, key) &&
      (!needed || (entry.config_name === needed && Boolean(entry.config_value))),
  );
}
