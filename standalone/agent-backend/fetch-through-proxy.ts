type Proxies = Partial<Record<'HTTP_PROXY' | 'HTTPS_PROXY' | 'NO_PROXY', string>>;

/** Makes `fetch` use the user's proxy, which Node 20 doesn't do by itself. */
export async function routeThroughProxy({
  HTTP_PROXY,
  HTTPS_PROXY,
  NO_PROXY,
}: Proxies): Promise<void> {
  if (!HTTP_PROXY && !HTTPS_PROXY) return;
  const { EnvHttpProxyAgent, setGlobalDispatcher } = await import('undici');
  setGlobalDispatcher(
    new EnvHttpProxyAgent({
      httpProxy: HTTP_PROXY,
      httpsProxy: HTTPS_PROXY,
      noProxy: NO_PROXY,
      proxyTunnel: false,
    }),
  );
}
