import { CLOUD_ENVIRONMENT } from '#api/cloud-environment.ts';

/**
 * The application's own environment variables. Only QUELIX_BROWSER is read elsewhere, by
 * `platform/browser-places.mjs`, which the tools use too.
 */
const VARIABLES = {
  /** The page's development server, in place of the built page. */
  pageUrl: 'QUELIX_PAGE_URL',
  repositoryPage: 'QUELIX_REPOSITORY_PAGE',
  issuePage: 'QUELIX_ISSUE_PAGE',
  websiteUrl: 'QUELIX_WEBSITE_URL',
  /** In place of the cloud service that comes with the application. */
  cloudUrl: 'QUELIX_CLOUD_URL',
  cloudPort: CLOUD_ENVIRONMENT.port,
  /** Folder of a Python backend, in place of the one that comes with the application. */
  agentBackend: 'QUELIX_AGENT_BACKEND',
  releaseFeed: 'QUELIX_RELEASE_FEED',
  subscriptionAuthorizeUrl: 'QUELIX_SUBSCRIPTION_AUTHORIZE_URL',
  subscriptionTokenUrl: 'QUELIX_SUBSCRIPTION_TOKEN_URL',
  subscriptionClientId: 'QUELIX_SUBSCRIPTION_CLIENT_ID',
  subscriptionScope: 'QUELIX_SUBSCRIPTION_SCOPE',
  subscriptionRedirectUrl: 'QUELIX_SUBSCRIPTION_REDIRECT_URL',
  userDataFolder: 'QUELIX_USER_DATA',
  /** For tests: no window on a screen, and a page that others can drive. */
  headless: 'QUELIX_TEST_HEADLESS',
  debuggable: 'QUELIX_TEST_DEBUGGABLE',
} as const;

/** Null: not set. */
export type Settings = Record<keyof typeof VARIABLES, string | null>;

export function readSettings(env: NodeJS.ProcessEnv): Settings {
  const entries = Object.entries(VARIABLES).map(([name, variable]) => [
    name,
    env[variable] || null,
  ]);
  return Object.fromEntries(entries);
}

export interface CommandLine {
  /** Shows the developer's menu items. */
  developer: boolean;
  deepLink: string | null;
}

export function readCommandLine(parameters: string[]): CommandLine {
  return {
    developer: parameters.includes('--enable-devtools'),
    deepLink: parameters.find((parameter) => /^quelix:\/\//i.test(parameter)) ?? null,
  };
}
