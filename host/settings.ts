import { BACKEND_ENVIRONMENT } from '#api/backend-environment.ts';
import { CLOUD_ENVIRONMENT } from '#api/cloud-environment.ts';

/**
 * The application's own environment variables. Only QUELIX_BROWSER is read elsewhere, by
 * `platform/browser-places.mjs`, which the tools use too.
 */
const VARIABLES = {
  /** The page's development server, instead of the built page. */
  pageUrl: 'QUELIX_PAGE_URL',
  repositoryPage: 'QUELIX_REPOSITORY_PAGE',
  issuePage: 'QUELIX_ISSUE_PAGE',
  websiteUrl: 'QUELIX_WEBSITE_URL',
  /** Replaces the built-in cloud service. */
  cloudUrl: 'QUELIX_CLOUD_URL',
  cloudPort: CLOUD_ENVIRONMENT.port,
  /** The folder of a Python backend that replaces the built-in one. */
  agentBackend: 'QUELIX_AGENT_BACKEND',
  releaseFeed: 'QUELIX_RELEASE_FEED',
  subscriptionAuthorizeUrl: 'QUELIX_SUBSCRIPTION_AUTHORIZE_URL',
  subscriptionTokenUrl: 'QUELIX_SUBSCRIPTION_TOKEN_URL',
  subscriptionClientId: 'QUELIX_SUBSCRIPTION_CLIENT_ID',
  subscriptionScope: 'QUELIX_SUBSCRIPTION_SCOPE',
  subscriptionRedirectUrl: 'QUELIX_SUBSCRIPTION_REDIRECT_URL',
  subscriptionApiUrl: BACKEND_ENVIRONMENT.subscriptionApiUrl,
  userDataFolder: 'QUELIX_USER_DATA',
  /** For tests: run without a visible window, and let others control the page. */
  headless: 'QUELIX_TEST_HEADLESS',
  debuggable: 'QUELIX_TEST_DEBUGGABLE',
} as const;

/** Null when not set. */
export type Settings = Record<keyof typeof VARIABLES, string | null>;

export function readSettings(env: NodeJS.ProcessEnv): Settings {
  const entries = Object.entries(VARIABLES).map(([name, variable]) => [
    name,
    env[variable] || null,
  ]);
  return Object.fromEntries(entries);
}

export interface CommandLine {
  /** Shows the developer menu items. */
  developer: boolean;
  deepLink: string | null;
  /** The version that was to replace this one, and why it couldn't. */
  failedUpdate: FailedUpdate | null;
}

export interface FailedUpdate {
  version: string;
  /** May be empty. */
  reason: string;
}

const FAILED_UPDATE = '--failed-update=';

export function readCommandLine(parameters: string[]): CommandLine {
  const failedUpdate = parameters.find((parameter) => parameter.startsWith(FAILED_UPDATE));
  const [version = '', ...reason] = failedUpdate?.slice(FAILED_UPDATE.length).split(' ') ?? [];
  return {
    developer: parameters.includes('--enable-devtools'),
    deepLink: parameters.find((parameter) => /^quelix:\/\//i.test(parameter)) ?? null,
    failedUpdate: version ? { version, reason: reason.join(' ') } : null,
  };
}

/** Returns the parameters with which the application starts again. */
export function writeCommandLine({ developer, failedUpdate }: Partial<CommandLine>): string[] {
  const parameters = developer ? ['--enable-devtools'] : [];
  if (failedUpdate) {
    parameters.push(`${FAILED_UPDATE}${failedUpdate.version} ${failedUpdate.reason}`);
  }
  return parameters;
}
