/*
 * Keeps one user's tokens in a file and hands out an access token that is still usable. A grant
 * from a sign-in is encrypted and written by store. Later, currentToken reads the file back and
 * either returns the token, trades the refresh token for a new grant that goes through store
 * again, or marks the record as expired through giveUp. Writes and removals go through inTurn,
 * because a refresh reads the file and then writes it. The latest sign-in failure lives in memory
 * only, and status combines it with the file.
 */
import { rm } from 'node:fs/promises';
import { createTurns } from '#api/turns.ts';
import type { CodexSubscriptionStatus } from '#bridge/records.ts';
import { readTextIfAny, writeWholeFile } from '#disk/whole-file.ts';
import type { GetCipher } from '#host/services/secrets/index.ts';
import { type Grant, type Provider, SignInError } from './provider.ts';

/**
 * With 90 seconds left the stored token is returned as it is; with 30 seconds left a refresh is
 * tried first.
 */
const REFRESH_BEFORE_END_MS = 60_000;

export interface AccessToken {
  access_token: string;
  expires_at: string | null;
}

interface StoredAccount {
  status: 'connected' | 'connected_non_refreshable';
  account_label: string;
  expires_at: string | null;
  /** Set when the tokens are no longer valid. */
  last_error_code: 'token_expired' | null;
  /** Encrypted. */
  tokens: string;
}

interface AccountOptions {
  email: string;
  file: string;
  provider: Provider | null;
  getCipher: GetCipher;
}

export type Account = ReturnType<typeof createAccount>;

/** One user's subscription account. */
export function createAccount({ email, file, provider, getCipher }: AccountOptions) {
  const inTurn = createTurns();
  let asking: Promise<AccessToken | null> | null = null;
  let lastFailure: string | null = null;

  async function read(): Promise<StoredAccount | null> {
    const text = await readTextIfAny(file);
    return text === null ? null : parseAccount(text);
  }

  function write(account: StoredAccount): Promise<void> {
    return writeWholeFile(file, JSON.stringify(account));
  }

  async function store(grant: Grant, label: string): Promise<AccessToken> {
    const { accessToken, refreshToken, expiresAt } = grant;
    const cipher = await getCipher();
    // Without a cipher nothing is written, so an earlier record stays as it was and the tokens
    // don't reach the disk unencrypted.
    if (!cipher) throw new SignInError('token_exchange_failed');
    await write({
      status: refreshToken ? 'connected' : 'connected_non_refreshable',
      account_label: label,
      expires_at: expiresAt,
      last_error_code: null,
      tokens: cipher.encrypt(JSON.stringify({ accessToken, refreshToken })),
    });
    return { access_token: accessToken, expires_at: expiresAt };
  }

  /** Records that only a new sign-in will help, so that the user learns about it. */
  async function giveUp(account: StoredAccount): Promise<null> {
    // The empty tokens are not decrypted later, because isExpired sees the error code first.
    await write({ ...account, last_error_code: 'token_expired', tokens: '' });
    return null;
  }

  async function currentToken(refused?: string): Promise<AccessToken | null> {
    const account = await read();
    if (!account || isExpired(account)) return null;
    const cipher = await getCipher();
    // Throws instead of giving up, because the record may still be readable once a cipher is
    // available.
    if (!cipher) throw new Error('The keyring is locked');

    let tokens: Pick<Grant, 'accessToken' | 'refreshToken'>;
    try {
      tokens = JSON.parse(cipher.decrypt(account.tokens));
    } catch {
      // Encrypted with a key that this computer no longer has.
      return giveUp(account);
    }
    const { accessToken, refreshToken } = tokens;
    const current = { access_token: accessToken, expires_at: account.expires_at };
    const isRefused = accessToken === refused;
    if (!refreshToken) return isRefused ? giveUp(account) : current;
    // A refused token is refreshed however much time it has left. If another caller has already
    // replaced it, the stored token differs from the refused one and comes back without a request.
    if (!isRefused && millisecondsLeft(account) > REFRESH_BEFORE_END_MS) return current;

    try {
      if (!provider) throw new Error('The subscription is not set up');
      const grant = await provider.refresh(refreshToken);
      // A provider that sends no new refresh token keeps accepting the old one.
      const refreshable = { ...grant, refreshToken: grant.refreshToken ?? refreshToken };
      return await store(refreshable, account.account_label);
    } catch (error) {
      if (error instanceof SignInError && error.isFinal) return giveUp(account);
      // With up to 60 seconds left the old token still works, so a failed refresh isn't passed on.
      // A refused token has no such fallback.
      if (!isRefused && millisecondsLeft(account) > 0) return current;
      throw error;
    }
  }

  return {
    async status(): Promise<CodexSubscriptionStatus> {
      const account = await read();
      if (!account) return notConnected(lastFailure);
      if (isExpired(account)) return notConnected(lastFailure ?? 'token_expired');
      const { status, account_label, expires_at, last_error_code } = account;
      return { connected: true, status, account_label, expires_at, last_error_code };
    },

    signInBegan(): void {
      lastFailure = null;
    },

    signInFailed(code: string): void {
      lastFailure = code;
    },

    async connect(grant: Grant): Promise<void> {
      await inTurn(() => store(grant, grant.accountLabel ?? email));
    },

    async disconnect(): Promise<void> {
      lastFailure = null;
      await inTurn(() => rm(file, { force: true }));
    },

    /**
     * Resolves to null when the user must sign in (again). Simultaneous calls share one refresh.
     * `refused` is a token that the service no longer accepts, even if it hasn't expired.
     */
    accessToken(refused?: string): Promise<AccessToken | null> {
      // These calls don't share one promise, because each has to compare its own refused token
      // with the one stored when its turn comes.
      if (refused) return inTurn(() => currentToken(refused));
      // Cleared after a failure too, so that the next call tries again instead of getting the old
      // rejection.
      asking ??= inTurn(currentToken).finally(() => {
        asking = null;
      });
      return asking;
    },
  };
}

export function notConnected(last_error_code: string | null): CodexSubscriptionStatus {
  return {
    connected: false,
    status: 'not_connected',
    account_label: null,
    expires_at: null,
    last_error_code,
  };
}

/** Treats a damaged record as one whose tokens are lost. */
function parseAccount(text: string): StoredAccount {
  try {
    const account = JSON.parse(text);
    if (typeof account.tokens === 'string') return account;
  } catch {}
  return {
    status: 'connected',
    account_label: '',
    expires_at: null,
    last_error_code: 'token_expired',
    tokens: '',
  };
}

function isExpired(account: StoredAccount): boolean {
  if (account.last_error_code) return true;
  // A refreshable account still counts as connected past its expiry, since a refresh can renew it.
  return account.status === 'connected_non_refreshable' && millisecondsLeft(account) <= 0;
}

function millisecondsLeft({ expires_at }: StoredAccount): number {
  // Without an expiry, time alone doesn't lead to a refresh; a refused token does.
  return expires_at ? Date.parse(expires_at) - Date.now() : Number.POSITIVE_INFINITY;
}
