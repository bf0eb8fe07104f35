/** Outside services that agents use with the user's keys, and the settings that change their addresses. */
const SERVICES = {
  querit: { setting: 'QUELIX_QUERIT_URL', address: 'https://api.querit.ai' },
  google: { setting: 'QUELIX_GOOGLE_SEARCH_URL', address: 'https://customsearch.googleapis.com' },
  exa: { setting: 'QUELIX_EXA_URL', address: 'https://api.exa.ai' },
  lark: { setting: 'QUELIX_LARK_URL', address: 'https://open.larksuite.com' },
} as const;

/** The address of each, without a slash at its end. */
export type OutsideServices = Record<keyof typeof SERVICES, string>;

export function findOutsideServices(env: NodeJS.ProcessEnv): OutsideServices {
  const found = Object.entries(SERVICES).map(([name, { setting, address }]) => [
    name,
    (env[setting] || address).replace(/\/$/, ''),
  ]);
  return Object.fromEntries(found) as OutsideServices;
}
