import type { ModelConfig } from '#api/backend.ts';
import { withoutRequestPath } from '#api/model-address.ts';
import { hasWebPage } from '../failures/web-page-instead.ts';

const OPENROUTER = /^https?:\/\/([^/]+\.)?openrouter\.ai(\/|$)/i;
const VERSION = /\/v\d[^/]*$/;

/** Returns the settings as they are meant, where the user has entered something else. */
export function asMeant<Config extends ModelConfig>(config: Config): Config {
  const { model_platform, api_url } = config;
  const isOpenRouter = OPENROUTER.test(api_url ?? '') && model_platform !== 'anthropic';
  return {
    ...config,
    api_url: withoutRequestPath(api_url ?? ''),
    // Its models want their thoughts back, which only its own protocol carries.
    model_platform: isOpenRouter ? 'openrouter' : model_platform,
  };
}

/** Many people enter only the service's host, but the API is below this path. */
export function withVersion(address: string): string {
  const url = new URL(address);
  if (url.pathname === '/') url.pathname = '/v1';
  return url.href.replace(/\/+$/, '');
}

/** Bedrock has some models only below the other one of its two paths. */
export function withOtherPrefix(address: string): string {
  return address.endsWith('/openai/v1')
    ? address.replace(/\/openai\/v1$/, '/v1')
    : address.replace(/\/v1$/, '/openai/v1');
}

/** Services that have Anthropic's protocol right below the address that the user has entered. */
const withoutVersion = new Set<string>();

/**
 * Most makers document Anthropic's protocol with an address to which its programs add `/v1/messages`.
 * Those who have it elsewhere are asked at `/messages`.
 */
export function findMessages(ask: typeof fetch): typeof fetch {
  return async (given, options) => {
    const address = String(given);
    const base = address.replace(/\/messages$/, '');
    if (VERSION.test(base) || withoutVersion.has(base)) return ask(address, options);
    const usual = await ask(`${base}/v1/messages`, options);
    if (!isMissing(usual)) return usual;
    const other = await ask(address, options);
    if (other.ok && !isMissing(other)) withoutVersion.add(base);
    return isMissing(other) ? usual : other;
  };
}

function isMissing(response: Response): boolean {
  const { status, ok } = response;
  return status === 404 || status === 405 || (ok && hasWebPage(response));
}

const USUAL_REGION = 'us-east-1';
/** The settings suggest it, whichever region the user chooses. */
const SUGGESTED_ADDRESS = `https://bedrock-runtime.${USUAL_REGION}.amazonaws.com`;
const REGION_IN_ADDRESS = /^https?:\/\/[^/]*\bbedrock-runtime[^./]*\.([a-z]+(?:-[a-z]+)+-\d+)\./;

/** The address and the signature of a request must name the same region. */
export function findRegion(
  address: string,
  chosen: string | undefined,
): { region: string; baseURL: string } {
  const region = chosen?.trim() || USUAL_REGION;
  const baseURL = address.trim().replace(/\/+$/, '') || SUGGESTED_ADDRESS;
  if (baseURL === SUGGESTED_ADDRESS) {
    return { region, baseURL: baseURL.replace(USUAL_REGION, region) };
  }
  return { region: REGION_IN_ADDRESS.exec(baseURL)?.[1] ?? region, baseURL };
}
