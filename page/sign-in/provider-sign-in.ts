/*
 * Splits a sign-in into two halves that are linked by web storage alone. `startProviderSignIn`
 * stores a verifier and a pending entry, then opens the browser. `onProviderReturn` compares an
 * arriving link with that entry and hands its caller a promise of the session. Behind it, a code
 * is first exchanged for an access token and then for a session, while a token just needs its user
 * fetched.
 */
import type { SignIn } from '#page/foundation/account/auth-store.ts';
import { buildSettings } from '#page/foundation/build-settings.ts';
import type { Host } from '#page/foundation/host.tsx';
import { getCloudBaseUrl } from '#page/foundation/requests/cloud.ts';
import { parseServiceResponse } from '#page/foundation/requests/service-response.ts';
import { trackSigninFailed } from '#page/foundation/usage-events.ts';
import { fetchSignedInUser, signInWithProvider } from './sign-in-requests.ts';

/*
 * Signs in with another provider's account. The user does so in the system's browser, and a
 * "quelix://" link brings back the result (OAuth with PKCE, RFC 7636).
 */

export type Provider = 'google' | 'github';

const AUTHENTICATION_SERVICE = 'https://api.stack-auth.com/api/v1';
const VERIFIER_KEY = 'stack-oauth-outer-';
const PENDING_KEY = 'quelix:pending-sign-in';

interface PendingSignIn {
  /**
   * Goes out with the request and must come back unchanged in a link that carries a code and a
   * state.
   */
  state: string;
  inviteCode?: string;
}

/**
 * Any web page can open such a link to sign the user in as somebody else. So only the answer to the
 * latest sign-in started here counts, and only once. The page may be reloaded before it arrives.
 */
const pendingSignIn = {
  // With nothing stored, the text 'null' is parsed, which gives null.
  read: (): PendingSignIn | null => JSON.parse(sessionStorage.getItem(PENDING_KEY) ?? 'null'),
  keep: (pending: PendingSignIn) => sessionStorage.setItem(PENDING_KEY, JSON.stringify(pending)),
  forget: () => sessionStorage.removeItem(PENDING_KEY),
};

/**
 * The bridge is needed to open the browser, and the project id goes out as the `client_id`.
 */
export function canSignInWithProvider({ desktopApi }: Host): boolean {
  return desktopApi !== undefined && buildSettings.authenticationProjectId !== '';
}

/**
 * Resolves when the browser has opened, not when the user is signed in. Another start overwrites
 * both stored values, so an earlier attempt can no longer be completed.
 */
export async function startProviderSignIn(
  { desktopApi }: Host,
  provider: Provider,
  inviteCode?: string,
): Promise<void> {
  const state = randomText();
  const verifier = randomText();
  const address = new URL(`${AUTHENTICATION_SERVICE}/auth/oauth/authorize/${provider}`);
  const callback = callbackAddress();
  address.search = new URLSearchParams({
    ...client(),
    redirect_uri: callback,
    error_redirect_url: callback,
    scope: 'legacy',
    type: 'authenticate',
    grant_type: 'authorization_code',
    response_type: 'code',
    state,
    code_challenge: await hashVerifier(verifier),
    code_challenge_method: 'S256',
  }).toString();
  // Both values are stored before the browser opens, because the answer may reach a page that has
  // been reloaded since.
  localStorage.setItem(VERIFIER_KEY, verifier);
  pendingSignIn.keep({ state, inviteCode });
  const opened = await desktopApi?.openExternal(address.href);
  // Without a bridge `opened` is undefined, which counts as a failure too.
  if (!opened?.success) throw new Error('The browser could not be opened');
}

/** Calls `open` with the session of each completed sign-in. Returns a function that stops it. */
export function onProviderReturn(
  { desktopIpc }: Host,
  open: (session: Promise<SignIn>) => void,
): () => void {
  /** A link without a `state` may be a stray one. It doesn't use up the sign-in unless it succeeds. */
  function take(state: string | null, signIn: (pending: PendingSignIn) => Promise<SignIn>): void {
    const pending = pendingSignIn.read();
    // With 'a' pending, a link with 'b' is dropped and the entry stays; one with 'a' or without a
    // state goes on.
    if (!pending || (state !== null && state !== pending.state)) return;
    // Forgotten before the exchange ends, so that a second link with the same state finds nothing
    // pending.
    if (state !== null) pendingSignIn.forget();
    // A failure skips this cleanup: after a link without a state, the entry and the verifier are
    // still there for the awaited answer.
    const session = signIn(pending).then((signedIn) => {
      pendingSignIn.forget();
      localStorage.removeItem(VERIFIER_KEY);
      return signedIn;
    });
    open(session);
  }
  const handleCode = (_: object, { code, state }: { code: string; state: string | null }) =>
    take(state, ({ inviteCode }) => exchangeCode(code, inviteCode));
  // The token needs no exchange and has no state to compare, so a pending sign-in is its only
  // condition.
  const handleToken = (_: object, { token }: { token: string }) =>
    take(null, () => openWithToken(token));
  desktopIpc?.on('auth-code', handleCode);
  desktopIpc?.on('auth-token', handleToken);
  return () => {
    desktopIpc?.off('auth-code', handleCode);
    desktopIpc?.off('auth-token', handleToken);
  };
}

/**
 * The two steps are tracked with different reasons, as the first fails at the authentication
 * service and the second at the cloud. Both rethrow, so the caller's promise still rejects.
 */
async function exchangeCode(code: string, inviteCode?: string): Promise<SignIn> {
  const accessToken = await fetchAccessToken(code).catch((error) => {
    trackSigninFailed({ reason: 'stack_error', method: 'stack' });
    throw error;
  });
  return signInWithProvider(accessToken, inviteCode).catch((error) => {
    trackSigninFailed({ reason: 'rejected', method: 'stack' });
    throw error;
  });
}

async function fetchAccessToken(code: string): Promise<string> {
  const verifier = localStorage.getItem(VERIFIER_KEY);
  if (!verifier) throw new Error('The verifier for this sign-in is missing');
  const answer = await parseServiceResponse(
    fetch(`${AUTHENTICATION_SERVICE}/auth/oauth/token`, {
      method: 'POST',
      body: new URLSearchParams({
        ...client(),
        grant_type: 'authorization_code',
        code,
        code_verifier: verifier,
        redirect_uri: callbackAddress(),
      }),
    }),
  );
  // The answer is untyped and may be null, so the token is checked at run time.
  const { access_token: accessToken } = (answer ?? {}) as { access_token?: unknown };
  if (typeof accessToken !== 'string') throw new Error('The sign-in returned no access token');
  return accessToken;
}

function openWithToken(token: string): Promise<SignIn> {
  return fetchSignedInUser(token).catch((error) => {
    trackSigninFailed({ reason: 'user_fetch_error', method: 'token' });
    throw error;
  });
}

function client(): Record<string, string> {
  const { authenticationProjectId, publishableClientKey } = buildSettings;
  return { client_id: authenticationProjectId, client_secret: publishableClientKey };
}

/**
 * The authorization and the token request must name the same address, so both take it from here.
 */
function callbackAddress(): string {
  return `${getCloudBaseUrl()}/api/v1/redirect/callback`;
}

/**
 * The hash goes out first and the verifier only with the code, which lets the service check that
 * both come from the same place.
 */
async function hashVerifier(verifier: string): Promise<string> {
  return toBase64Url(await crypto.subtle.digest('SHA-256', new TextEncoder().encode(verifier)));
}

/**
 * 32 bytes give 44 Base64 characters, the last of them "=", so 43 remain, the shortest verifier
 * that PKCE allows.
 */
function randomText(): string {
  return toBase64Url(crypto.getRandomValues(new Uint8Array(32)).buffer);
}

/**
 * Makes the text fit for a URL: the bytes 251 and 255 are "+/8=" in Base64 and become "-_8".
 */
function toBase64Url(bytes: ArrayBuffer): string {
  const text = btoa(String.fromCharCode(...new Uint8Array(bytes)));
  return text.replaceAll('+', '-').replaceAll('/', '_').replaceAll('=', '');
}
