import type { EnvHttpProxyAgent } from 'undici';
import { withInternet } from './internet-variables.mjs';

type Routes = Omit<EnvHttpProxyAgent.Options, 'httpProxy' | 'httpsProxy' | 'noProxy'>;

/** Makes `fetch` use the proxy of the environment, which Node 20 doesn't do by itself. */
export async function routeThroughProxy(): Promise<void> {
  const { HTTP_PROXY, HTTPS_PROXY } = withInternet(process.env);
  if (!HTTP_PROXY && !HTTPS_PROXY) return;
  const { setGlobalDispatcher } = await import('undici');
  setGlobalDispatcher(await openRoutes());
}

/**
 * Returns the ways that requests take: through the user's proxy, or directly to this computer.
 * `proxy` replaces the one of the environment.
 */
export async function openRoutes(
  options: Routes = {},
  proxy?: string | null,
): Promise<EnvHttpProxyAgent> {
  const { EnvHttpProxyAgent } = await import('undici');
  const { HTTP_PROXY = '', HTTPS_PROXY, NO_PROXY } = withInternet(process.env, proxy);
  return new EnvHttpProxyAgent({
    httpProxy: usable(HTTP_PROXY),
    httpsProxy: usable(HTTPS_PROXY || HTTP_PROXY),
    // Other programs would stumble over the brackets.
    noProxy: NO_PROXY === '*' ? NO_PROXY : `${NO_PROXY},[::1]`,
    // Most proxies only allow tunnels to encrypted sites.
    proxyTunnel: false,
    ...options,
  });
}

function usable(proxy: string): string {
  return /^(https?|socks5?):/i.test(proxy) && URL.canParse(proxy) ? proxy : '';
}
