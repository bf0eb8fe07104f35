import { EnvHttpProxyAgent, setGlobalDispatcher } from 'undici';
import { maskProxy } from '#host/log.ts';
import { readEnvValue } from './environment/index.ts';
import type { ServiceContext } from './service.ts';
import { openSocksRelay } from './socks-relay.ts';

/**
 * Routes the host's `fetch` requests through the user's proxy. Returns the address of a proxy that
 * browsers and child processes can use, or null when none is set.
 */
export async function openProxy(
  context: Pick<ServiceContext, 'folders' | 'log'>,
): Promise<string | null> {
  const { log } = context;
  try {
    const set = await readProxy(context);
    if (!set) return null;
    const proxy = set.startsWith('socks') ? await openSocksRelay(set) : set;
    setGlobalDispatcher(
      new EnvHttpProxyAgent({
        httpProxy: proxy,
        httpsProxy: proxy,
        noProxy: 'localhost,127.0.0.1,[::1]',
        proxyTunnel: false,
      }),
    );
    log.info(`[PROXY] Using ${maskProxy(set)}`);
    return proxy;
  } catch (error) {
    log.error(`[PROXY] ${(error as Error).message}`);
    return null;
  }
}

async function readProxy({ folders, log }: Pick<ServiceContext, 'folders' | 'log'>) {
  const read = (key: string) => readEnvValue(folders.globalEnv, key);
  const address = (await read('HTTP_PROXY')) || (await read('HTTPS_PROXY'));
  if (!address) return null;
  // The password may not be URL-encoded.
  const encoded = address.replace(/%(?![\da-f]{2})/gi, '%25');
  const url = URL.canParse(encoded) ? new URL(encoded) : null;
  if (url && /^(https?|socks[45]):$/.test(url.protocol)) return url.href.replace(/\/$/, '');
  log.warn(`[PROXY] Not the address of a proxy: ${maskProxy(address)}`);
  return null;
}
