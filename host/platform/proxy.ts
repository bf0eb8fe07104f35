import type { CDPSession } from 'puppeteer-core';

/** Asked only for the sake of the proxy's question: no such server exists. */
const NOBODY = 'http://proxy.invalid/';
const SIGN_IN_LIMIT_MS = 5000;

/**
 * What a browser is started with to go through a proxy. Chromium itself never asks it for addresses
 * of this computer.
 */
export function proxySwitches(proxy: string | null): string[] {
  if (!proxy) return [];
  // Chromium takes no credentials here, and every user of the computer could read them.
  const { protocol, host } = new URL(proxy);
  return [`--proxy-server=${protocol}//${host}`];
}

/**
 * Gives the proxy's credentials to a browser, which then uses them for all its pages until it ends.
 * Before that, what they ask of the proxy fails.
 */
export async function signInToProxy(page: CDPSession, proxy: string): Promise<void> {
  const { username, password } = new URL(proxy);
  if (!username && !password) return page.detach();

  page.on('Fetch.requestPaused', ({ requestId }) => {
    page.send('Fetch.continueRequest', { requestId }).catch(() => {});
  });
  let tries = 0;
  page.on('Fetch.authRequired', ({ requestId, authChallenge }) => {
    tries += 1;
    // The same credentials would be refused for ever.
    const isWelcome = authChallenge.source === 'Proxy' && tries === 1;
    const authChallengeResponse = {
      response: isWelcome ? ('ProvideCredentials' as const) : ('CancelAuth' as const),
      username: decodeURIComponent(username),
      password: decodeURIComponent(password),
    };
    page.send('Fetch.continueWithAuth', { requestId, authChallengeResponse }).catch(() => {});
  });
  await page.send('Fetch.enable', {
    handleAuthRequests: true,
    patterns: [{ urlPattern: `${NOBODY}*` }],
  });
  const signal = `AbortSignal.timeout(${SIGN_IN_LIMIT_MS})`;
  await page.send('Runtime.evaluate', {
    expression: `fetch('${NOBODY}', { mode: 'no-cors', signal: ${signal} }).catch(() => {})`,
    awaitPromise: true,
  });
  await page.detach();
}
