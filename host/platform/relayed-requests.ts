import type { CDPSession, Protocol } from 'puppeteer-core';
import { isLoopbackHost } from '#api/loopback.ts';
import { readVersion } from '#browsers/devtools.ts';
import { PAGE_ORIGIN } from './page-address.ts';

/**
 * Paths, by their ends, where model servers list their models and report their health, and where
 * browsers describe their debugging port. These servers allow no web page to read their answers.
 */
const RELAYED_PATHS = ['/models', '/api/tags', '/v1/health', '/json/version'];

export const RELAYED_ADDRESSES = RELAYED_PATHS.map((path) => `http*://*${path}`);

const TIME_LIMIT_MS = 30_000;
const SIZE_LIMIT = 10 * 1024 * 1024;

/**
 * Whether the host makes a request for the page. Kept to these few paths, since a general relay
 * would show the page's scripts whatever other servers keep from them.
 */
export function relays({ url, method }: { url: string; method: string }): boolean {
  if (method !== 'GET' && method !== 'OPTIONS') return false;
  const { pathname, hostname } = new URL(url);
  if (pathname.endsWith('/json/version')) return isLoopbackHost(hostname);
  return RELAYED_PATHS.some((path) => pathname.endsWith(path));
}

/** For requests of the page's own top frame only. */
export async function relay(
  session: CDPSession,
  { requestId, request }: Protocol.Fetch.RequestPausedEvent,
): Promise<void> {
  // A preflight request: the browser asks whether the page may send headers such as its key.
  const answer = request.method === 'OPTIONS' ? { status: 204 } : await ask(request);
  if (!answer) {
    await session.send('Fetch.failRequest', { requestId, errorReason: 'ConnectionFailed' });
    return;
  }
  const headers = {
    'Access-Control-Allow-Origin': PAGE_ORIGIN,
    'Access-Control-Allow-Headers': 'Authorization, *',
    ...('type' in answer && { 'Content-Type': answer.type }),
  };
  await session.send('Fetch.fulfillRequest', {
    requestId,
    responseCode: answer.status,
    responseHeaders: Object.entries(headers).map(([name, value]) => ({ name, value })),
    ...('body' in answer && { body: answer.body.toString('base64') }),
  });
}

/** Returns null when the answer is missing, late or too long. */
async function ask({ url, headers }: Protocol.Network.Request) {
  // A server may refuse requests that look like a web page's.
  const own = Object.entries(headers).filter(
    ([name]) => !/^(origin|referer|cookie|sec-)/i.test(name),
  );
  try {
    const response = await fetch(url, {
      headers: Object.fromEntries(own),
      signal: AbortSignal.timeout(TIME_LIMIT_MS),
    });
    const { pathname, port } = new URL(url);
    if (response.status === 404 && pathname === '/json/version') {
      // The browser in which the user works describes itself elsewhere.
      const version = JSON.stringify(await readVersion(Number(port)));
      return { status: 200, type: 'application/json', body: Buffer.from(version) };
    }
    const parts: Uint8Array[] = [];
    let size = 0;
    for await (const part of response.body ?? []) {
      size += part.length;
      if (size > SIZE_LIMIT) return null;
      parts.push(part);
    }
    return {
      status: response.status,
      type: response.headers.get('content-type') ?? 'application/octet-stream',
      body: Buffer.concat(parts),
    };
  } catch {
    return null;
  }
}
