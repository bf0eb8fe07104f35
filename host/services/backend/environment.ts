import { delimiter } from 'node:path';
import { BACKEND_ENVIRONMENT, type BackendSecrets } from '#api/backend-environment.ts';
import type { Folders } from '#host/folders.ts';
import { withInternet } from '#loopback/internet-variables.mjs';

/** What the rest of the host provides for the backend. */
export interface BackendSurroundings {
  pageOrigin: string;
  serverUrl?: string | null;
  /** The port of the agents' browser. */
  browserPort?: number | null;
  browserCookies?: string | null;
  /** Full path of the browser. */
  browser?: string | null;
  /** Where the backend gets secrets and subscription tokens. */
  broker?: { url: string; capability: string } | null;
  subscriptionApiUrl?: string | null;
  /** Including credentials. */
  proxy?: string | null;
}

interface BackendStart {
  port: number;
  /** Empty for a backend that gets them in another way. */
  secrets: Partial<BackendSecrets>;
  folders: Pick<Folders, 'settings' | 'output' | 'programs'>;
  surroundings: BackendSurroundings;
}

export function backendEnvironment(
  inherited: NodeJS.ProcessEnv,
  { port, secrets, folders, surroundings }: BackendStart,
): NodeJS.ProcessEnv {
  const { pageOrigin, serverUrl, browserPort, browserCookies, browser, broker, proxy } =
    surroundings;
  const values: Record<keyof typeof BACKEND_ENVIRONMENT, string | number | null | undefined> = {
    port,
    pageOrigins: pageOrigin,
    capability: secrets.capability,
    brokerCapability: secrets.brokerCapability,
    home: folders.settings,
    data: folders.output,
    serverUrl,
    browserPort,
    browserCookies,
    browser,
    brokerUrl: broker?.url,
    subscriptionApiUrl: surroundings.subscriptionApiUrl,
  };

  const env = { ...inherited };
  for (const [key, name] of Object.entries(BACKEND_ENVIRONMENT)) {
    const value = values[key as keyof typeof BACKEND_ENVIRONMENT];
    // Removed, so that the backend doesn't inherit the host's own value.
    if (value) env[name] = String(value);
    else delete env[name];
  }

  // On Windows it is called "Path", and a copy of `process.env` is case-sensitive.
  const path = Object.keys(env).find((name) => name.toUpperCase() === 'PATH') ?? 'PATH';
  env[path] = [folders.programs, env[path]].filter(Boolean).join(delimiter);

  return withInternet(env, proxy);
}
