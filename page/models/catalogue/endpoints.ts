import { withoutRequestPath } from '#api/model-address.ts';

const VERSION = '/v1';

/** The address of the server itself, for paths outside its OpenAI-compatible interface. */
export function stripV1Suffix(endpoint: string): string {
  return withoutRequestPath(endpoint)
    .replace(/\/v1\/?$/, '')
    .replace(/\/$/, '');
}

/** Whether the address names only a server, without the path under which it serves its models. */
export function needsV1Suffix(endpoint: string): boolean {
  const text = endpoint.trim();
  if (!text) return false;
  if (URL.canParse(text)) return withoutSlashes(new URL(text).pathname) === '';
  const [path = ''] = text.split(/[?#]/);
  return !withoutSlashes(path).includes('/');
}

export function appendV1Suffix(endpoint: string): string {
  const text = endpoint.trim();
  if (!text) return text;
  if (!URL.canParse(text)) return withoutSlashes(text) + VERSION;
  const url = new URL(text);
  url.pathname = (withoutSlashes(url.pathname) + VERSION).replace(/\/{2,}/g, '/');
  return url.href;
}

function withoutSlashes(path: string): string {
  return path.replace(/\/+$/, '');
}
