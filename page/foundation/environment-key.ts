import { type PageSettings, settings } from './settings.ts';

/**
 * Names the services that this page talks to. Stores that hold a user's data keep it beside them and
 * drop what came from other services. Its form must stay: a new one signs everybody out.
 */
export function getApiEnvironmentKey(from: PageSettings = settings): string {
  return [
    `mode:${normalizeKeyPart(from.buildMode)}`,
    `local:${normalizeKeyPart(from.localMode)}`,
    `base:${normalizeUrlPart(from.cloudBaseUrl)}`,
    `proxy:${normalizeUrlPart(from.proxyBaseUrl)}`,
    `backend:${normalizeUrlPart(from.localBackendEndpoint)}`,
    `stack:${normalizeKeyPart(from.authenticationProjectId)}`,
  ].join('|');
}

function normalizeKeyPart(value: unknown): string {
  return typeof value === 'string' ? value.trim().toLowerCase() : '';
}

function normalizeUrlPart(value: unknown): string {
  return normalizeKeyPart(value).replace(/\/+$/, '');
}
