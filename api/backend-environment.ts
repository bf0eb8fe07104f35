/**
 * The environment variables with which the agent backend is started. The agents' commands can look
 * up the backend's environment, so the one that comes with the application reads its secrets from
 * its standard input.
 */
export const BACKEND_ENVIRONMENT = {
  port: 'QUELIX_BACKEND_PORT',
  /** The pages that may use the backend, separated by spaces. */
  pageOrigins: 'QUELIX_PAGE_ORIGINS',
  /** The secret that the page and the host prove themselves with. */
  capability: 'QUELIX_LOCAL_CAPABILITY',
  /** Folder of the user's settings, skills, connectors and logs. */
  home: 'QUELIX_HOME',
  /** Folder of what the agents write. */
  data: 'QUELIX_DATA',
  serverUrl: 'QUELIX_SERVER_URL',
  browserPort: 'QUELIX_BROWSER_PORT',
  /** The file with the cookies of the sites that the user signed in to for the agents. */
  browserCookies: 'QUELIX_BROWSER_COOKIES',
  /** Full path of the browser that is used for windows. */
  browser: 'QUELIX_BROWSER',
  /** The host's own service for secrets and subscription tokens. */
  brokerUrl: 'QUELIX_BROKER_URL',
  brokerCapability: 'QUELIX_BROKER_CAPABILITY',
  /** Where the models of the user's subscription answer. */
  subscriptionApiUrl: 'QUELIX_SUBSCRIPTION_API_URL',
} as const;

/** One JSON object on the standard input. */
export interface BackendSecrets {
  capability: string;
  brokerCapability?: string;
}

export const CAPABILITY_HEADER = 'X-Quelix-Local-Capability';
