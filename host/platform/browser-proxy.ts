import type { CDPSession } from 'puppeteer-core';
import { withInternet } from '#loopback/internet-variables.mjs';

/** Requested only to make the proxy ask for credentials: no such server exists. */
const NOBODY = 'http://proxy.invalid/';
const SIGN_IN_LIMIT_MS = 5000;

/**
 * Returns the switches that make a browser use a proxy. Chromium never uses it for loopback
 * addresses.
 */
export function proxySwitches(proxy: string | null): string[] {
  if (!proxy) return [];
  // Chromium ignores credentials here, and every user of the computer could read them.
  const { protocol, host } = new URL(proxy);
  const { NO_PROXY = '' } = withInternet(process.env);
  const direct = NO_PROXY.split(',').map((name) => name.replace(/^\*?\./, ''));
  // The host itself answers requests to these addresses, so they must not reach the proxy.
  const bypassed = ['*.app.internal', ...direct.flatMap((name) => [name, `*.${name}`])];
  return [`--proxy-server=${protocol}//${host}`, `--proxy-bypass-list=${bypassed.join(';')}`];
}

/**
 * Signs a browser in to the proxy, for all its pages until it ends. Until then, their requests
 * through the proxy fail.
 */
export async function signInToProxy(page: CDPSession, proxy: string): Promise<void> {
  const { username, password } = new URL(proxy);
  if (!username && !password) return;

  page.on('Fetch.requestPaused', ({ requestId }) => {
    page.send('Fetch.continueRequest', { requestId }).catch(() => {});
  });
  let tries = 0;
  page.on('Fetch.authRequired', ({ requestId, authChallenge }) => {
    tries += 1;
    // Trying the same credentials again would loop forever.
    const canAnswer = authChallenge.source === 'Proxy' && tries === 1;
    const authChallengeResponse = {
      response: canAnswer ? ('ProvideCredentials' as const) : ('CancelAuth' as const),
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
  await page.send('Fetch.disable');
}
