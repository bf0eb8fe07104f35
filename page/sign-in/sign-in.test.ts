/*
 * Checks the way from a started sign-in to a stored session, with storage in memory, a stubbed
 * `fetch` and a host that keeps its listeners in a record. In the provider tests, `begin` starts a
 * sign-in and returns its state, `linkOpened` plays the answer, and the resulting promises gather
 * in `sessions`. Further tests cover redirect targets, a change of user, and how refusals differ
 * from other failures.
 */
import { beforeEach, expect, test, vi } from 'vitest';
import type { DesktopApi, DesktopIpc } from '#bridge/contract.ts';
import { getAuthStore, type SignIn } from '#page/foundation/account/auth-store.ts';
import type { Host } from '#page/foundation/host.tsx';
import { memoryStorage } from '#page/testing/memory-storage.ts';
import { logOut } from './log-out.ts';
import { onProviderReturn, startProviderSignIn } from './provider-sign-in.ts';
import { completeSignIn, SignInRefused, signIn, signUp } from './sign-in-requests.ts';
import { signInTarget } from './target.ts';

// Vitest moves this above the imports, so `completeSignIn` gets the mock too. It ends no session;
// the tests just count its calls.
vi.mock('./log-out.ts', () => ({ logOut: vi.fn() }));

// A target must stay on this site. URL parsers read a backslash as a slash and drop tabs, so "/\"
// and "/", tab, "/" would both lead to another host, just as "//" does.
test.each([
  ['', '/'],
  ['?redirect=%2Fhome%3Fsection%3Dspaces', '/home?section=spaces'],
  ['?redirect=https%3A%2F%2Fevil.example', '/'],
  ['?redirect=%2F%2Fevil.example', '/'],
  ['?redirect=%2F%5Cevil.example', '/'],
  ['?redirect=%2F%09%2Fevil.example', '/'],
  ['?redirect=javascript%3Aalert(1)', '/'],
])('after signing in at /login%s the user goes to %s', (query, target) => {
  expect(signInTarget(query)).toBe(target);
});

const SESSION = { token: 't', username: 'ann', email: 'ann@example.test', user_id: 7 };
/**
 * Holds one listener for each event name, so registering again replaces the earlier one.
 */
const listeners: Record<string, (event: object, payload: object) => void> = {};
const sessions: Promise<SignIn>[] = [];
const openExternal = vi.fn(async (_: string) => ({ success: true }));
const host = {
  desktopApi: { openExternal } as unknown as DesktopApi,
  desktopIpc: {
    on: (name: string, listener: never) => void Object.assign(listeners, { [name]: listener }),
  } as unknown as DesktopIpc,
} satisfies Host;

const asked = vi.fn();
/**
 * Tests replace this function to change what the services reply.
 */
let answer: (address: string) => Response;

beforeEach(() => {
  vi.clearAllMocks();
  for (const level of ['error', 'warn'] as const) vi.spyOn(console, level).mockReturnValue();
  // The store outlives a single test, so the previous session is cleared here.
  getAuthStore().logout();
  sessions.length = 0;
  vi.stubGlobal('localStorage', memoryStorage());
  vi.stubGlobal('sessionStorage', memoryStorage());
  // The token endpoint gives an access token, and other addresses give the session.
  answer = (address) =>
    Response.json(address.endsWith('/oauth/token') ? { access_token: 'proof' } : SESSION);
  vi.stubGlobal('fetch', async (address: string, request: RequestInit) => {
    asked(address, request.body);
    return answer(address);
  });
  onProviderReturn(host, (session) => sessions.push(session));
});

function linkOpened(name: 'auth-code' | 'auth-token', payload: object): void {
  listeners[name]?.({}, payload);
}

/** Returns the `state` that the provider's answer carries. */
async function begin(): Promise<string> {
  await startProviderSignIn(host, 'google', 'welcome');
  const [address = ''] = openExternal.mock.lastCall ?? [];
  return new URL(address).searchParams.get('state') ?? '';
}

test('a sign-in with a provider proves that it was started here', async () => {
  const state = await begin();
  const [address = ''] = openExternal.mock.lastCall ?? [];
  linkOpened('auth-code', { code: 'c', state });
  expect(await sessions[0]).toEqual(SESSION);

  // The first request is the token exchange, and the second the cloud's sign-in with the token it
  // returned.
  const sent = new URLSearchParams(asked.mock.calls[0]?.[1] as URLSearchParams);
  // Hashes the verifier that was sent, independently of the tested code, to compare it with the
  // challenge in the opened address.
  const verifier = new TextEncoder().encode(sent.get('code_verifier') ?? '');
  const digest = await crypto.subtle.digest('SHA-256', verifier);
  expect(new URL(address).searchParams.get('code_challenge')).toBe(
    Buffer.from(digest).toString('base64url'),
  );
  expect(JSON.parse(asked.mock.calls[1]?.[1])).toEqual({
    access_token: 'proof',
    invite_code: 'welcome',
  });

  // The first link used up the state, so this one adds no session.
  linkOpened('auth-code', { code: 'again', state });
  expect(sessions).toHaveLength(1);
});

test('a reload does not lose the sign-in that the user goes through in the browser', async () => {
  const state = await begin();
  // The import below then loads a new copy of the module, which knows of the sign-in only through
  // storage.
  vi.resetModules();
  const reloaded = await import('./provider-sign-in.ts');
  // Takes the place of the old copy's listeners, so that a single one answers the link.
  reloaded.onProviderReturn(host, (session) => sessions.push(session));
  linkOpened('auth-code', { code: 'c', state });
  expect(await sessions[0]).toEqual(SESSION);
});

test('links that answer no sign-in of this page are ignored', async () => {
  // Nothing has been started yet, so even links without a state are dropped.
  linkOpened('auth-code', { code: 'c', state: null });
  linkOpened('auth-token', { token: 'stranger' });
  await begin();
  linkOpened('auth-code', { code: 'c', state: 'other' });
  expect(sessions).toEqual([]);

  // Now a sign-in is pending, which is enough for a token to be accepted.
  linkOpened('auth-token', { token: 'own' });
  expect(await sessions[0]).toEqual({ ...SESSION, token: 'own' });
});

test.each<[string, Parameters<typeof linkOpened>]>([
  ['a code with another state', ['auth-code', { code: 'stray', state: 'other' }]],
  ['a code without a state', ['auth-code', { code: 'stray', state: null }]],
  ['a token', ['auth-token', { token: 'stray' }]],
])('a stray link with %s does not keep out the awaited one', async (_, stray) => {
  const state = await begin();
  const usual = answer;
  // Makes the stray link fail if it gets as far as a request; the one with another state is
  // dropped before that.
  answer = () => new Response(null, { status: 401 });
  linkOpened(...stray);
  // `splice(0)` empties the list while handing over its promises, so `sessions[0]` below belongs
  // to the awaited link. A stray one may reject, hence `allSettled`.
  await Promise.allSettled(sessions.splice(0));

  answer = usual;
  linkOpened('auth-code', { code: 'c', state });
  expect(await sessions[0]).toEqual(SESSION);
  // The success has removed the pending entry, so a later token is ignored.
  linkOpened('auth-token', { token: 'late' });
  expect(sessions).toHaveLength(1);
});

test('whoever signs in after another user’s login has expired ends what that user left', async () => {
  await completeSignIn(SESSION);
  // Expiring takes the token but leaves the user, whom `completeSignIn` compares with the next
  // one. User 7 returning is a renewal; user 8 makes it log out first.
  getAuthStore().expireToken('t');
  await completeSignIn({ ...SESSION, token: 'renewed' });
  expect(logOut).not.toHaveBeenCalled();
  getAuthStore().expireToken('renewed');
  await completeSignIn({ ...SESSION, token: 'u', email: 'ben@example.test', user_id: 8 });
  expect(logOut).toHaveBeenCalledOnce();
  expect(getAuthStore()).toMatchObject({ token: 'u', user_id: 8 });
});

test('without its verifier a code is not exchanged', async () => {
  const state = await begin();
  localStorage.removeItem('stack-oauth-outer-');
  // The state matches, so a session promise is handed out, but it rejects before a request is
  // made.
  linkOpened('auth-code', { code: 'c', state });
  await expect(sessions[0]).rejects.toThrow('verifier');
  expect(asked).not.toHaveBeenCalled();
});

// A status from 400 to 499 is a refusal, and so is a successful answer without a token. The 500
// stays an ordinary error, as trying again may help.
test.each<[string, Response, refused: boolean, reason?: string]>([
  ['an error of the request', Response.json({ detail: 'Taken' }, { status: 409 }), true, 'Taken'],
  ['an error without words', new Response(null, { status: 401 }), true],
  ['an answer that refuses', Response.json({ code: 1, text: 'Not now' }), true, 'Not now'],
  ['an answer without a token', Response.json({ email: 'a@b' }), true],
  ['a broken service', Response.json({ detail: 'Oops' }, { status: 500 }), false],
])('%s: refused %s', async (_, response, refused, reason) => {
  answer = () => response;
  // Turns the rejection into a value; if the sign-up succeeded, this would be a session and fail
  // the check for a refusal.
  const error = await signUp('a@b', 'secret12').catch((failure) => failure);
  expect(error instanceof SignInRefused).toBe(refused);
  if (refused) expect(error.reason).toBe(reason);
});

test('a cloud that is away is no refusal', async () => {
  // A failed connection has no status, so the original message must come through instead of a
  // refusal.
  vi.stubGlobal('fetch', () => Promise.reject(new TypeError('Failed to fetch')));
  await expect(signIn('a@b', 'secret12')).rejects.toThrow('Failed to fetch');
});
