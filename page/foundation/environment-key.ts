import { type BuildSettings, buildSettings } from './build-settings.ts';

/**
 * Identifies the services that this page talks to. Stores save it with a user's data, and drop data
 * that came from other services. Its format must not change: that would sign everybody out.
 */
export function getApiEnvironmentKey(from: BuildSettings = buildSettings): string {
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
