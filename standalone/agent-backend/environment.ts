import { join } from 'node:path';
import { BACKEND_ENVIRONMENT, type BackendSecrets } from '#api/backend-environment.ts';
import { TEST_CONTROL } from '#api/cloud-environment.ts';
import { findOutsideServices, type OutsideServices } from './outside-services.ts';

export interface Environment {
  port: number;
  pageOrigins: string[];
  /** Whoever knows it is let in. */
  capability: string;
  /** Folder of the user's settings, skills, connectors and logs. */
  home: string;
  /** Folder of what the agents write. */
  data: string;
  serverUrl: string | null;
  browserPort: number | null;
  /** Where the cookies are kept that the agents' browser begins with. */
  browserCookies: string;
  /** Full path of the browser that is used for windows. */
  browser: string | null;
  broker: { url: string; capability: string } | null;
  services: OutsideServices;
  /** Where the models of the user's subscription answer. */
  subscriptionApiUrl: string | null;
  /** Takes the control requests of tests. */
  isControlled: boolean;
}

/** Fails with a sentence that names what is missing. */
export function readEnvironment(
  env: NodeJS.ProcessEnv,
  { capability, brokerCapability }: Partial<BackendSecrets>,
): Environment {
  if (!capability) throw new Error('There is no capability on the standard input');
  const optional = (name: keyof typeof BACKEND_ENVIRONMENT) =>
    env[BACKEND_ENVIRONMENT[name]] || null;

  function required(name: keyof typeof BACKEND_ENVIRONMENT): string {
    const value = optional(name);
    if (!value) throw new Error(`${BACKEND_ENVIRONMENT[name]} is not set`);
    return value;
  }

  function port(name: keyof typeof BACKEND_ENVIRONMENT, text: string): number {
    const number = Number(text);
    if (Number.isInteger(number) && number > 0 && number < 65_536) return number;
    throw new Error(`${BACKEND_ENVIRONMENT[name]} is not a port: ${text}`);
  }

  const browserPort = optional('browserPort');
  const home = required('home');
  const brokerUrl = optional('brokerUrl');
  return {
    port: port('port', required('port')),
    pageOrigins: required('pageOrigins').split(/\s+/).filter(Boolean),
    capability,
    home,
    data: required('data'),
    serverUrl: optional('serverUrl'),
    browserPort: browserPort === null ? null : port('browserPort', browserPort),
    browserCookies: optional('browserCookies') ?? join(home, 'secure', 'browser-cookies.json'),
    browser: optional('browser'),
    broker: brokerUrl && brokerCapability ? { url: brokerUrl, capability: brokerCapability } : null,
    services: findOutsideServices(env),
    subscriptionApiUrl: optional('subscriptionApiUrl'),
    isControlled: env[TEST_CONTROL] === '1',
  };
}
