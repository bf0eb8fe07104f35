/**
 * Where this build's services and pages are, and what it offers. An empty text means
 * that nothing was set, and whatever depends on it isn't shown.
 */
const DEFAULTS = {
  /** Empty: the cloud service that comes with the application. */
  cloudBaseUrl: '',
  /** Empty: the backend that the host started. */
  localBackendEndpoint: '',
  /** The secret of that backend; empty where the host provides it. */
  localCapability: '',
  proxyBaseUrl: '',
  localMode: '',
  buildMode: '',
  websiteBaseUrl: '',
  remoteControlWebBaseUrl: '',
  /** The outside sign-in service; empty: signing in with e-mail and password only. */
  authenticationProjectId: '',
  publishableClientKey: '',
  /** The search words are appended to it. */
  webSearchUrl: 'https://duckduckgo.com/?q=',
  issueReportPage: '',
  sourceRepositoryPage: '',
  geminiApiBaseUrl: 'https://generativelanguage.googleapis.com/v1beta',
  isRemoteControlAndPluginImportEnabled: true,
  isCodexSubscriptionEnabled: true,
  eventNativeTimelineEnabled: false,
};

export type BuildSettings = typeof DEFAULTS;
type SettingName = keyof BuildSettings;

type Environment = Record<string, unknown>;

/** Settings written into the page by the host or the web server take precedence over the build's. */
export function readBuildSettings(
  written: Partial<BuildSettings>,
  build: Environment,
): BuildSettings {
  const settings: Record<string, unknown> = { ...DEFAULTS, buildMode: build.MODE ?? '' };
  for (const [name, defaultValue] of Object.entries(DEFAULTS)) {
    const value = written[name as SettingName] ?? build[buildVariable(name)];
    if (value === undefined || value === null) continue;
    if (typeof defaultValue === 'boolean') settings[name] = value === true || value === 'true';
    else settings[name] = String(value);
  }
  return settings as BuildSettings;
}

/** "cloudBaseUrl" is set at build time as VITE_QUELIX_CLOUD_BASE_URL. */
function buildVariable(name: string): string {
  return `VITE_QUELIX_${name.replace(/[A-Z]/g, '_$&').toUpperCase()}`;
}

const { quelixSettings = {} } = globalThis as { quelixSettings?: Partial<BuildSettings> };
export const buildSettings = readBuildSettings(quelixSettings, import.meta.env);

/** The address of one of the website's pages, such as "/privacy-policy"; null without a website. */
export function websitePage(path: string): string | null {
  const { websiteBaseUrl } = buildSettings;
  return websiteBaseUrl ? websiteBaseUrl.replace(/\/$/, '') + path : null;
}
