/**
 * Services on the internet that agents use with the user's keys, and the variables that change
 * their addresses.
 */
const SERVICES = {
  querit: { setting: 'QUELIX_QUERIT_URL', address: 'https://api.querit.ai' },
  queritWithoutKey: { setting: 'QUELIX_QUERIT_MCP_URL', address: 'https://mcp.querit.ai/mcp' },
  google: { setting: 'QUELIX_GOOGLE_SEARCH_URL', address: 'https://customsearch.googleapis.com' },
  exa: { setting: 'QUELIX_EXA_URL', address: 'https://api.exa.ai' },
  lark: { setting: 'QUELIX_LARK_URL', address: 'https://open.larksuite.com' },
} as const;

/** The address of each service, without a trailing slash. */
export type OutsideServices = Record<keyof typeof SERVICES, string>;

export function findOutsideServices(env: NodeJS.ProcessEnv): OutsideServices {
  const found = Object.entries(SERVICES).map(([name, { setting, address }]) => [
    name,
    (env[setting] || address).replace(/\/$/, ''),
  ]);
  return Object.fromEntries(found) as OutsideServices;
}
