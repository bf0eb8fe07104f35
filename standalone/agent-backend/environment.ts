import { join } from 'node:path';
import { BACKEND_ENVIRONMENT, type BackendSecrets } from '#api/backend-environment.ts';
import { TEST_CONTROL } from '#api/cloud-environment.ts';
import { findOutsideServices, type OutsideServices } from './outside-services.ts';

export interface Environment {
  port: number;
  pageOrigins: string[];
  /** The secret that every request must carry. */
  capability: string;
  /** The folder of the user's settings, skills, connectors and logs. */
  home: string;
  /** The folder for what the agents write. */
  data: string;
  serverUrl: string | null;
  browserPort: number | null;
  /** The file of the cookies that the agents' browser starts with. */
  browserCookies: string;
  /** The full path of the browser that opens windows. */
  browser: string | null;
  broker: { url: string; capability: string } | null;
  services: OutsideServices;
  /** The address of the models that the user's subscription includes. */
  subscriptionApiUrl: string | null;
  /** Accepts control requests from tests. */
  isControlled: boolean;
}

/** Throws an error that names what is missing. */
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
