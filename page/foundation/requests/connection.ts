import { CAPABILITY_HEADER } from '#api/backend-environment.ts';
import { getAuthStore } from '../account/auth-store.ts';
import { buildSettings } from '../build-settings.ts';
import { getHost, isWebMode } from '../host.tsx';
import { languageOfTexts } from '../texts/translation.ts';
import { isRelativeRequestPath } from './paths.ts';

/** For work with many requests. The browser limits connections, and the rest of the page needs some too. */
export const REQUESTS_AT_ONCE = 4;

/** What all requests to the local backend have in common. */
export interface ConnectionConfig {
  channel: string;
  /** Without a "/" at its end; empty until it is known. */
  backendEndpoint: string;
  /** Learned from the backend's answers. */
  sessionId?: string;
}

let config: ConnectionConfig = { channel: isWebMode() ? 'web' : 'desktop', backendEndpoint: '' };
let capability: Promise<string> | undefined;

export function getConnectionConfig(): ConnectionConfig {
  return config;
}

export function setConnectionConfig(change: Partial<ConnectionConfig>): void {
  config = { ...config, ...change };
}

/** Whether stores write through to the backend. */
export function isLocalBackendAvailable(): boolean {
  return typeof window !== 'undefined' && config.backendEndpoint !== '';
}

/** The endpoint set for this build; empty when the host provides it. */
export function configuredBackendEndpoint(): string {
  return withoutSlash(buildSettings.localBackendEndpoint);
}

export async function resolveLocalBaseUrl(): Promise<string> {
  if (config.backendEndpoint) return withoutSlash(config.backendEndpoint);
  const port = await getHost()
    .desktopApi?.getBackendPort()
    .catch(() => 0);
  const backendEndpoint = port ? endpointOfPort(port) : configuredBackendEndpoint();
  if (backendEndpoint) setConnectionConfig({ backendEndpoint });
  return backendEndpoint;
}

export function endpointOfPort(port: number): string {
  return `http://localhost:${port}`;
}

/** The secret by which the backend recognises requests of this computer's user. */
function getLocalCapability(): Promise<string> {
  const ask = getHost().desktopApi?.getLocalControlCapability;
  if (!ask) return Promise.resolve(buildSettings.localCapability);
  capability ??= ask()
    .catch(() => '')
    .then((answer) => {
      // Let the next request ask again.
      if (!answer) capability = undefined;
      return answer;
    });
  return capability;
}

export async function buildLocalHeaders(
  path: string,
  extraHeaders: Record<string, string> = {},
  json = true,
): Promise<Record<string, string>> {
  const { token, user_id } = getAuthStore();
  const isRelative = isRelativeRequestPath(path);
  const localCapability = isRelative && (await getLocalCapability());
  return {
    ...(json && { 'Content-Type': 'application/json' }),
    // The user reads the service's messages.
    'Accept-Language': languageOfTexts(),
    'X-Channel': config.channel,
    ...extraHeaders,
    ...(config.sessionId && { 'X-Session-ID': config.sessionId }),
    ...(token && isRelative && { Authorization: `Bearer ${token}` }),
    ...(localCapability && { [CAPABILITY_HEADER]: localCapability }),
    ...(user_id !== null && { 'X-User-ID': String(user_id) }),
  };
}

/** Remembers the backend's session, and returns the response for further use. */
export function trackSessionId(response: Response): Response {
  const sessionId = response.headers.get('x-session-id');
  if (sessionId && sessionId !== config.sessionId) setConnectionConfig({ sessionId });
  return response;
}

function withoutSlash(address: string): string {
  return address.replace(/\/$/, '');
}
