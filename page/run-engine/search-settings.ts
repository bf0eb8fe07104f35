import type { ConfigEntry, ServerCapabilities } from '#api/cloud.ts';

type Entries = Pick<ConfigEntry, 'config_name' | 'config_value'>[];

export function isQueritEnabled(entries: Entries): boolean {
  return ['1', 'true', 'yes', 'on'].includes(settingOf(entries, 'QUERIT_ENABLED').toLowerCase());
}

export function isWebSearchConfigured(entries: Entries): boolean {
  return isQueritEnabled(entries) || hasGoogleSearch(entries);
}

/**
 * Whether agents can search with Google only by the user's own keys. Some clouds search for them, but not
 * for models of the user's own.
 */
export function needsOwnSearchKeys(modelType: string, { features }: ServerCapabilities): boolean {
  return modelType === 'custom' || features.web_search?.enabled === false;
}

/** Settings for the agents' web search. */
export function buildSearchConfig(
  entries: Entries,
  { includeGoogle }: { includeGoogle: boolean },
): Record<string, string> {
  const isQuerit = isQueritEnabled(entries);
  const queritKey = settingOf(entries, 'QUERIT_API_KEY');
  return {
    QUERIT_ENABLED: String(isQuerit),
    ...(isQuerit && queritKey && { QUERIT_API_KEY: queritKey }),
    ...(includeGoogle &&
      hasGoogleSearch(entries) && {
        GOOGLE_API_KEY: settingOf(entries, 'GOOGLE_API_KEY'),
        SEARCH_ENGINE_ID: settingOf(entries, 'SEARCH_ENGINE_ID'),
      }),
  };
}

function hasGoogleSearch(entries: Entries): boolean {
  return (
    settingOf(entries, 'GOOGLE_API_KEY') !== '' && settingOf(entries, 'SEARCH_ENGINE_ID') !== ''
  );
}

function settingOf(entries: Entries, name: string): string {
  return entries.find(({ config_name }) => config_name === name)?.config_value?.trim() ?? '';
}
