/*
 * Tests the subscription service from outside, through its operations, takeCallback and
 * accessToken, against a small provider on a real local port. A sign-in runs from login, whose
 * address reaches the mocked openAddress, to consent, which plays the user's agreement and returns
 * the redirect address. A fetch of that address follows, and outcome waits for the notification.
 * beforeEach puts a fresh home folder, provider and subscription into shared variables. Tests
 * change the provider's answers, the cipher or the clock to bring about failures.
 */
import { createHash } from 'node:crypto';
import { mkdtemp, readdir, readFile, rm, writeFile } from 'node:fs/promises';
import { createServer } from 'node:http';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { text } from 'node:stream/consumers';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { findFolders } from '#host/folders.ts';
import type { SecretCipher } from '#host/platform/index.ts';
import { listenOnLoopback } from '#loopback/listen.ts';
import { freePort } from '../../../tools/services.mjs';
import { createSubscription, type Subscription } from './subscription.ts';

const EMAIL = 'ada@example.com';
const MINUTE = 60_000;

/**
 * Base64 is no encryption, but it changes the text enough for a test to see that the file doesn't
 * hold the plain token.
 */
const cipher: SecretCipher = {
  encrypt: (clear) => Buffer.from(clear).toString('base64'),
  decrypt: (sealed) => Buffer.from(sealed, 'base64').toString(),
};

let home: string;
let provider: Awaited<ReturnType<typeof startProvider>>;
let subscription: Subscription;
/**
 * Read anew at each getCipher call, so a test can swap the cipher after the subscription was
 * created.
 */
let openCipher: () => Promise<SecretCipher | null>;
const notify = vi.fn();
const log = { info: vi.fn(), warn: vi.fn(), error: vi.fn() };
const openAddress = vi.fn(async (_address: string) => {});

beforeEach(async () => {
  // Only Date is faked. Timers and sockets run in real time, so moving the clock expires a token
  // or a sign-in but doesn't fire the ten-minute timer that closes the callback server.
  vi.useFakeTimers({ toFake: ['Date'] });
  home = await mkdtemp(join(tmpdir(), 'quelix-subscription-'));
  provider = await startProvider();
  openCipher = async () => cipher;
  subscription = await openSubscription();
});
afterEach(async () => {
  subscription.stop();
  provider.server.close();
  vi.useRealTimers();
  // Drops recorded calls and one-time results, which would otherwise carry over, as the tests
  // share these mocks.
  vi.resetAllMocks();
  await rm(home, { recursive: true });
});

/** A provider that exchanges a code only for the client that it issued it to. */
async function startProvider() {
  const codes = new Map<string, { challenge: string; redirect: string }>();
  const answers: { status: number; body: string }[] = [];
  const requests: URLSearchParams[] = [];
  // The default token lasts 3600 seconds, an hour, and the tests that move the clock count from
  // this.
  let grant: object = { access_token: 'access 1', refresh_token: 'refresh 1', expires_in: 3600 };

  const server = createServer(async (request, response) => {
    const form = new URLSearchParams(await text(request));
    requests.push(form);
    const asked = codes.get(form.get('code') ?? '');
    const digest = createHash('sha256').update(form.get('code_verifier') ?? '');
    // A code counts only if the hash of the verifier equals the challenge seen at consent and the
    // redirect address is the same. A refresh request passes whatever token it carries.
    const isKnown =
      form.get('grant_type') === 'refresh_token' ||
      (asked?.challenge === digest.digest('base64url') &&
        asked.redirect === form.get('redirect_uri'));
    const answer =
      answers.shift() ??
      (isKnown && form.get('client_id') === 'quelix-client'
        ? { status: 200, body: JSON.stringify(grant) }
        : { status: 400, body: '{"error":"invalid_grant"}' });
    response.writeHead(answer.status, { 'content-type': 'application/json' }).end(answer.body);
  });
  const port = await listenOnLoopback(server);
  return {
    server,
    requests,
    url: `http://127.0.0.1:${port}`,
    /** The user agrees. Returns the address that the browser is redirected to. */
    consent(address: string): URL {
      const { searchParams } = new URL(address);
      expect(searchParams.get('code_challenge_method')).toBe('S256');
      const redirect = searchParams.get('redirect_uri') ?? '';
      codes.set('code 1', { challenge: searchParams.get('code_challenge') ?? '', redirect });
      const back = new URL(redirect);
      back.searchParams.set('code', 'code 1');
      back.searchParams.set('state', searchParams.get('state') ?? '');
      return back;
    },
    answerNext: (status: number, body = '{}') => answers.push({ status, body }),
    give(next: object) {
      grant = next;
    },
  };
}

async function openSubscription(redirectUrl?: string) {
  const port = await freePort();
  return createSubscription(
    {
      folders: findFolders({ platform: 'linux', env: {}, home }),
      log,
      notify,
    },
    {
      provider: {
        authorizeUrl: `${provider.url}/authorize?kind=desktop`,
        tokenUrl: `${provider.url}/token`,
        clientId: 'quelix-client',
        scope: 'openid offline_access',
        redirectUrl: redirectUrl ?? `http://127.0.0.1:${port}/callback`,
      },
      getCipher: () => openCipher(),
      openAddress,
    },
  );
}

const login = (email = EMAIL) => subscription.operations['codex-subscription-login']?.(email);
const status = (email = EMAIL) => subscription.operations['codex-subscription-status']?.(email);

async function beginSignIn(): Promise<URL> {
  expect(await login()).toEqual({ success: true });
  return provider.consent(openAddress.mock.lastCall?.[0] ?? '');
}

/** Resolves to what the page is told at the end. */
async function outcome(): Promise<unknown> {
  // The page is answered before the code is exchanged, so the fetch may return ahead of the
  // notification.
  await vi.waitFor(() => expect(notify).toHaveBeenCalled());
  const [[name, change] = []] = notify.mock.calls;
  expect(name).toBe('subscription-auth:codex-status-changed');
  // Otherwise the next call would return at once with this old notification.
  notify.mockClear();
  return change;
}

async function signIn(): Promise<void> {
  await fetch(await beginSignIn());
  // Success is told without a change object, while a failure carries an error_code.
  expect(await outcome()).toBeUndefined();
}

test('a user signs in through the browser, and signs out again', async () => {
  const back = await beginSignIn();
  const page = await fetch(back);
  expect(await page.text()).toContain('return to Quelix');
  expect(await outcome()).toBeUndefined();

  expect(await status(` ${EMAIL} `)).toMatchObject({
    connected: true,
    status: 'connected',
    account_label: EMAIL,
    last_error_code: null,
  });
  expect(await subscription.accessToken(EMAIL)).toMatchObject({ access_token: 'access 1' });
  expect(await status('bob@example.com')).toMatchObject({ connected: false });
  const [name = ''] = await readdir(join(home, '.quelix', 'secure'));
  expect(await readFile(join(home, '.quelix', 'secure', name), 'utf8')).not.toContain('access 1');
  // The callback server is closed.
  await vi.waitFor(() => expect(fetch(back)).rejects.toThrow());

  const disconnect = subscription.operations['codex-subscription-disconnect'];
  expect(await disconnect?.(EMAIL)).toEqual({ success: true });
  expect(await status()).toMatchObject({ connected: false, status: 'not_connected' });
  expect(await subscription.accessToken(EMAIL)).toBeNull();
});

test("the account's name comes from the provider's answer, or else from the token", async () => {
  // The exp claim is in seconds, so 4e9 becomes 4e12 milliseconds below. It is used because the
  // answer has no expires_in.
  const claims = { 'https://provider.example/profile': { email: 'work@example.com' }, exp: 4e9 };
  const token = `x.${Buffer.from(JSON.stringify(claims)).toString('base64url')}.x`;
  provider.give({ access_token: token });
  await signIn();
  expect(await status()).toEqual({
    connected: true,
    status: 'connected_non_refreshable',
    account_label: 'work@example.com',
    expires_at: new Date(4e12).toISOString(),
    last_error_code: null,
  });
  provider.give({ access_token: token, account_label: 'Work' });
  await signIn();
  expect(await status()).toMatchObject({ account_label: 'Work' });
});

// Each row holds the expected code and the change that causes it, made after login and before the
// browser returns.
test.each<[string, (back: URL) => void]>([
  ['oauth_state_mismatch', (back) => back.searchParams.set('state', 'another')],
  ['oauth_state_expired', () => vi.setSystemTime(Date.now() + 10 * MINUTE + 1)],
  ['access_denied', (back) => back.searchParams.set('error', 'access_denied')],
  ['oauth_code_missing', (back) => back.searchParams.delete('code')],
  ['token_exchange_failed_400', (back) => back.searchParams.set('code', 'stolen')],
  ['token_exchange_failed_503', () => provider.answerNext(503)],
  ['token_exchange_missing_access_token', () => provider.answerNext(200, '{"access_token":""}')],
  ['token_exchange_failed', () => provider.answerNext(200, 'access_token=secret')],
  [
    'token_exchange_failed',
    () => {
      // The exchange itself succeeds here, but store has no cipher to write with.
      openCipher = async () => null;
    },
  ],
])('a sign-in that ends in %s stores nothing', async (code, spoil) => {
  const back = await beginSignIn();
  spoil(back);
  const page = await fetch(back);
  expect(await page.text()).not.toContain(code);
  expect(await outcome()).toEqual({ error_code: code });
  // An unknown `state` doesn't belong to this user.
  const last_error_code = code === 'oauth_state_mismatch' ? null : code;
  expect(await status()).toMatchObject({ connected: false, last_error_code });
  // Not even the folder exists, as nothing was written.
  await expect(readdir(join(home, '.quelix', 'secure'))).rejects.toThrow();
});

test('a callback can arrive as a link, and counts once', async () => {
  // This redirect isn't an http address on this computer, so no callback server opens and the test
  // hands the parameters over itself.
  subscription = await openSubscription('quelix://oauth');
  const { searchParams } = await beginSignIn();
  expect(subscription.takeCallback(new URLSearchParams({ state: 'x', code: 'y' }))).toBe(false);
  expect(subscription.takeCallback(searchParams)).toBe(true);
  // The first call has already removed the state, even if its exchange is still running.
  expect(subscription.takeCallback(searchParams)).toBe(false);
  expect(await outcome()).toBeUndefined();
  expect(await status()).toMatchObject({ connected: true });
});

test("a sign-in that can't start reports the reason", async () => {
  expect(await login(' ')).toEqual({ success: false, error_code: 'email_required' });

  openAddress.mockRejectedValueOnce(new Error('No browser'));
  expect(await login()).toEqual({ success: false, error_code: 'oauth_open_browser_failed' });

  const other = createServer();
  const port = await listenOnLoopback(other);
  subscription = await openSubscription(`http://localhost:${port}/callback`);
  const refused = { success: false, error_code: 'oauth_callback_port_in_use' };
  expect(await Promise.all([login(), login()])).toEqual([refused, refused]);
  other.close();
  // The failed logins cleared the rejected server, so a new login listens afresh once the port is
  // free.
  expect(await Promise.all([login(), login()])).toEqual([{ success: true }, { success: true }]);
});

test('simultaneous requests for a token share one refresh', async () => {
  await signIn();
  // Of the hour, 30 seconds are left, which is under the one-minute limit for a refresh.
  vi.setSystemTime(Date.now() + 59.5 * MINUTE);
  provider.give({ access_token: 'access 2', expires_in: 3600 });
  const tokens = await Promise.all([1, 2, 3].map(() => subscription.accessToken(EMAIL)));
  expect(tokens.map((token) => token?.access_token)).toEqual(['access 2', 'access 2', 'access 2']);
  expect(provider.requests).toHaveLength(2);

  // The provider sent no new refresh token, so the first one stays valid.
  vi.setSystemTime(Date.now() + 60 * MINUTE);
  await subscription.accessToken(EMAIL);
  expect(provider.requests).toHaveLength(3);
  expect(provider.requests.at(-1)?.get('refresh_token')).toBe('refresh 1');
});

test('a token that the service refuses is replaced before it expires, once for all agents', async () => {
  await signIn();
  provider.answerNext(503);
  // A refused token isn't returned as a fallback, though it has nearly an hour left, so the 503
  // reaches the caller.
  await expect(subscription.accessToken(EMAIL, 'access 1')).rejects.toThrow('503');
  provider.give({ access_token: 'access 2', expires_in: 3600 });
  const tokens = await Promise.all([1, 2].map(() => subscription.accessToken(EMAIL, 'access 1')));
  expect(tokens.map((token) => token?.access_token)).toEqual(['access 2', 'access 2']);
  // These are the sign-in, the failed refresh and one good refresh. The second caller finds access
  // 2 stored, which isn't the token it had refused, and needs no request.
  expect(provider.requests).toHaveLength(3);

  provider.answerNext(400);
  expect(await subscription.accessToken(EMAIL, 'access 2')).toBeNull();
  expect(await status()).toMatchObject({ connected: false, last_error_code: 'token_expired' });
});

test('a provider that is unreachable for a while doesn’t end the sign-in', async () => {
  await signIn();
  vi.setSystemTime(Date.now() + 59.5 * MINUTE);
  provider.answerNext(503);
  // The old token has 30 seconds left, so it bridges the failed refresh.
  expect(await subscription.accessToken(EMAIL)).toMatchObject({ access_token: 'access 1' });
  vi.setSystemTime(Date.now() + MINUTE);
  provider.answerNext(503);
  // Now the token is 30 seconds past its end, so the failure is passed on. The record keeps its
  // refresh token.
  await expect(subscription.accessToken(EMAIL)).rejects.toThrow('token_exchange_failed_503');
  expect(await status()).toMatchObject({ connected: true });
  // With no one-off answer left, this refresh succeeds; the default grant again holds access 1.
  expect(await subscription.accessToken(EMAIL)).toMatchObject({ access_token: 'access 1' });
});

test.each<[string, () => void | Promise<void>]>([
  ['the provider refuses to refresh', () => void provider.answerNext(400)],
  [
    'the tokens can’t be decrypted',
    () => {
      const decrypt = () => {
        throw new Error('Another key');
      };
      // Encrypting still works and only decrypting fails, so the record is there but its tokens
      // can't be read.
      openCipher = async () => ({ ...cipher, decrypt });
    },
  ],
  [
    'the record is damaged',
    async () => {
      const folder = join(home, '.quelix', 'secure');
      // A lone brace isn't valid JSON, so parseAccount falls back to an expired record without
      // tokens.
      for (const name of await readdir(folder)) await writeFile(join(folder, name), '{');
    },
  ],
])('the user must sign in again when %s', async (_, spoil) => {
  await signIn();
  // The token has run out, so a refresh is due; the first row needs that to meet its 400.
  vi.setSystemTime(Date.now() + 60 * MINUTE);
  await spoil();
  expect(await subscription.accessToken(EMAIL)).toBeNull();
  expect(await status()).toMatchObject({ connected: false, last_error_code: 'token_expired' });
});

test('a token without a refresh token is used until it expires', async () => {
  provider.give({ access_token: 'access 1', expires_in: 3600 });
  await signIn();
  // A refreshable account would be renewed with 30 seconds left, but without a refresh token the
  // stored token is returned unchanged.
  vi.setSystemTime(Date.now() + 59.5 * MINUTE);
  expect(await subscription.accessToken(EMAIL)).toMatchObject({ access_token: 'access 1' });
  vi.setSystemTime(Date.now() + MINUTE);
  expect(await subscription.accessToken(EMAIL)).toBeNull();
  // The file itself holds no error code here; status derives token_expired from the date.
  expect(await status()).toMatchObject({ connected: false, last_error_code: 'token_expired' });
});
