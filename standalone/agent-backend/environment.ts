import { BACKEND_ENVIRONMENT } from '#api/backend-environment.ts';
import { TEST_CONTROL } from '#api/cloud-environment.ts';

export interface Environment {
  port: number;
  pageOrigins: string[];
  /** Null for a plain web page: its origin alone lets it in. */
  capability: string | null;
  /** Folder of the user's settings, skills, connectors and logs. */
  home: string;
  /** Folder of what the agents write. */
  data: string;
  serverUrl: string | null;
  browserPort: number | null;
  browserCookies: string | null;
  broker: { url: string; capability: string } | null;
  /** Takes the control requests of tests. */
  isControlled: boolean;
}

/**
 * Reads the environment, and takes the secrets out of it: the agents' commands get what is left. Fails
 * with a sentence that names what is missing.
 */
export function takeEnvironment(env: NodeJS.ProcessEnv): Environment {
  const environment = readEnvironment(env);
  delete env[BACKEND_ENVIRONMENT.capability];
  delete env[BACKEND_ENVIRONMENT.brokerCapability];
  return environment;
}

function readEnvironment(env: NodeJS.ProcessEnv): Environment {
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
  const brokerUrl = optional('brokerUrl');
  return {
    port: port('port', required('port')),
    pageOrigins: required('pageOrigins').split(/\s+/).filter(Boolean),
    capability: optional('capability'),
    home: required('home'),
    data: required('data'),
    serverUrl: optional('serverUrl'),
    browserPort: browserPort === null ? null : port('browserPort', browserPort),
    browserCookies: optional('browserCookies'),
    broker: brokerUrl ? { url: brokerUrl, capability: required('brokerCapability') } : null,
    isControlled: env[TEST_CONTROL] === '1',
  };
}
