/*
 * Runs a sign-in from start to end and gives out tokens by email. A login stores a random state
 * with its account and verifier, opens the callback server if the redirect points to this
 * computer, and sends the browser off. The answer comes back through that server or through
 * takeCallback, and both lead to completeSignIn, which looks up the state, has the code exchanged
 * and reports the outcome through notify. The pending sign-ins decide whether the server stays
 * open, so code that ends a single one goes through endSignIn.
 */
import { createHash, randomBytes } from 'node:crypto';
import type { Server } from 'node:http';
import { join } from 'node:path';
import type { GetCipher } from '#host/services/secrets/index.ts';
import type { Service, ServiceContext } from '#host/services/service.ts';
import { type AccessToken, type Account, createAccount, notConnected } from './account.ts';
import { openCallbackServer } from './callback-server.ts';
import { createProvider, type ProviderSettings, SignInError } from './provider.ts';

const SIGN_IN_LIFE_MS = 10 * 60_000;

interface SubscriptionOptions {
  provider: ProviderSettings;
  getCipher: GetCipher;
  /** Opens the system's browser. */
  openAddress(address: string): Promise<void>;
}

export interface Subscription extends Service {
  /**
   * Handles a `quelix://oauth` link. Returns false when its `state` doesn't belong to a sign-in
   * started here.
   */
  takeCallback(parameters: URLSearchParams): boolean;
  /**
   * Resolves to null when the user isn't connected. Rejects while the provider can't be reached.
   * Replaces the token if it is the one that the service has `refused`.
   */
  accessToken(email: string, refused?: string): Promise<AccessToken | null>;
  stop(): void;
}

interface SignIn {
  account: Account;
  verifier: string;
  startedAt: number;
}

/**
 * Lets agents use the user's own subscription: handles the sign-in in the system's browser, and the
 * tokens.
 */
export function createSubscription(
  { folders, log, notify }: ServiceContext,
  { provider: settings, getCipher, openAddress }: SubscriptionOptions,
): Subscription {
  const provider = createProvider(settings);
  const accounts = new Map<string, Account>();
  /**
   * By `state`. Expired sign-ins are kept, so that the user gets an explanation when the browser
   * returns late.
   */
  const signIns = new Map<string, SignIn>();
  let server: Promise<Server> | null = null;
  let serverEnd: NodeJS.Timeout | undefined;

  function accountOf(email: string): Account {
    // An email keeps one Account, because the order of its file operations and its shared refresh
    // live in that object. A second one for the same file would refresh on its own.
    const known = accounts.get(email);
    if (known) return known;
    const digest = createHash('sha256').update(email).digest('hex');
    const file = join(folders.secure, `codex-${digest}.json`);
    const account = createAccount({ email, file, provider, getCipher });
    accounts.set(email, account);
    return account;
  }

  async function listen(address: URL): Promise<void> {
    clearTimeout(serverEnd);
    // The ten minutes start again with each login, so that the server stays open for the latest
    // sign-in.
    serverEnd = setTimeout(closeServer, SIGN_IN_LIFE_MS);
    // Simultaneous logins await the same server, and get the same error if the port is taken.
    server ??= openCallbackServer(address, (parameters) => void completeSignIn(parameters));
    await server;
  }

  function closeServer(): void {
    clearTimeout(serverEnd);
    // A failure to open has already reached the login through listen.
    server?.then((open) => open.close()).catch(() => {});
    server = null;
  }

  function endSignIn(state: string): void {
    signIns.delete(state);
    // Other pending sign-ins still need the server; expired ones don't keep it open.
    if (![...signIns.values()].some(isPending)) closeServer();
  }

  async function completeSignIn(parameters: URLSearchParams): Promise<void> {
    const state = parameters.get('state') ?? '';
    const signIn = signIns.get(state);
    // Removed before the exchange starts, so a repeated callback finds no sign-in and the code is
    // sent once.
    endSignIn(state);
    try {
      await connect(signIn, parameters);
      log.info('[SUBSCRIPTION] Signed in');
      notify('subscription-auth:codex-status-changed');
    } catch (error) {
      const code = error instanceof SignInError ? error.code : 'token_exchange_failed';
      signIn?.account.signInFailed(code);
      // The code may be the error parameter of the callback, so it is quoted, with line breaks
      // escaped, to stay on one log line.
      log.warn(`[SUBSCRIPTION] Sign-in failed: ${JSON.stringify(code)}`);
      notify('subscription-auth:codex-status-changed', { error_code: code });
    }
  }

  async function connect(signIn: SignIn | undefined, parameters: URLSearchParams): Promise<void> {
    // The state is checked before the error parameter, so a callback with an unknown state can't
    // leave a failure on an account.
    if (!signIn || !provider) throw new SignInError('oauth_state_mismatch');
    if (!isPending(signIn)) throw new SignInError('oauth_state_expired');
    const refusal = parameters.get('error');
    if (refusal) throw new SignInError(refusal);
    const code = parameters.get('code');
    if (!code) throw new SignInError('oauth_code_missing');
    // The exchange comes first, so if it fails, an earlier record stays as it was.
    await signIn.account.connect(await provider.exchangeCode(code, signIn.verifier));
  }

  return {
    operations: {
      async 'codex-subscription-status'(email) {
        const user = email?.trim();
        return user ? accountOf(user).status() : notConnected('email_required');
      },

      async 'codex-subscription-login'(email) {
        const user = email?.trim();
        if (!user) return failure('email_required');
        if (!provider) {
          log.warn('[SUBSCRIPTION] No provider is set up');
          return failure('not_set_up');
        }

        const state = randomBytes(32).toString('base64url');
        const verifier = randomBytes(32).toString('base64url');
        const account = accountOf(user);
        account.signInBegan();
        // Stored before the browser opens, so that even an immediate callback finds its state.
        signIns.set(state, { account, verifier, startedAt: Date.now() });
        try {
          if (provider.callbackAddress) await listen(provider.callbackAddress);
        } catch (error) {
          endSignIn(state);
          const isTaken = (error as NodeJS.ErrnoException).code === 'EADDRINUSE';
          return failure(isTaken ? 'oauth_callback_port_in_use' : 'oauth_callback_unavailable');
        }
        try {
          await openAddress(provider.signInAddress(state, verifier));
        } catch {
          endSignIn(state);
          return failure('oauth_open_browser_failed');
        }
        // Says only that the browser was opened. How the sign-in ends is told through notify.
        return { success: true };
      },

      async 'codex-subscription-disconnect'(email) {
        const user = email?.trim();
        if (!user) return failure('email_required');
        try {
          await accountOf(user).disconnect();
          return { success: true };
        } catch (error) {
          log.error(`[SUBSCRIPTION] Could not remove the sign-in: ${(error as Error).message}`);
          return failure('disconnect_failed');
        }
      },
    },

    takeCallback(parameters) {
      if (!signIns.has(parameters.get('state') ?? '')) return false;
      void completeSignIn(parameters);
      return true;
    },

    accessToken: async (email, refused) => {
      const user = email.trim();
      return user ? accountOf(user).accessToken(refused) : null;
    },

    stop() {
      signIns.clear();
      closeServer();
    },
  };
}

function isPending({ startedAt }: SignIn): boolean {
  // At exactly ten minutes a sign-in still counts; one millisecond later it has expired.
  return Date.now() - startedAt <= SIGN_IN_LIFE_MS;
}

function failure(error_code: string) {
  return { success: false, error_code } as const;
}
