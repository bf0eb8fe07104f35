import { createHash } from 'node:crypto';

const REQUEST_LIMIT_MS = 30_000;

/** Null when not set. */
export interface ProviderSettings {
  authorizeUrl: string | null;
  tokenUrl: string | null;
  clientId: string | null;
  scope: string | null;
  /** Where the provider redirects the browser to: this computer, or a `quelix://oauth` link. */
  redirectUrl: string | null;
}

/** The provider's answer to a successful sign-in. */
export interface Grant {
  accessToken: string;
  refreshToken: string | null;
  /** An ISO timestamp, or null when the provider sends none. */
  expiresAt: string | null;
  accountLabel: string | null;
}

/** A failed sign-in. The page knows the reason by its `code`. */
export class SignInError extends Error {
  readonly code: string;
  /** Retrying the same request is pointless. */
  readonly isFinal: boolean;

  constructor(code: string, { isFinal = false } = {}) {
    super(code);
    this.code = code;
    this.isFinal = isFinal;
  }
}

export interface Provider {
  /** Null when the answer arrives through a `quelix://` link instead. */
  callbackAddress: URL | null;
  signInAddress(state: string, verifier: string): string;
  exchangeCode(code: string, verifier: string): Promise<Grant>;
  refresh(refreshToken: string): Promise<Grant>;
}

/**
 * Talks to the provider: OAuth authorisation-code flow with PKCE. Returns null when it isn't
 * configured.
 */
export function createProvider(settings: ProviderSettings): Provider | null {
  const authorizeUrl = settings.authorizeUrl ?? '';
  const tokenUrl = settings.tokenUrl ?? '';
  const clientId = settings.clientId ?? '';
  const redirectUrl = settings.redirectUrl ?? 'http://localhost:1455/auth/callback';
  const areAddresses = [authorizeUrl, tokenUrl, redirectUrl].every((url) => URL.canParse(url));
  if (!areAddresses || !clientId) return null;

  async function requestGrant(parameters: Record<string, string>): Promise<Grant> {
    try {
      const response = await fetch(tokenUrl, {
        method: 'POST',
        headers: { accept: 'application/json' },
        body: new URLSearchParams({ ...parameters, client_id: clientId }),
        signal: AbortSignal.timeout(REQUEST_LIMIT_MS),
      });
      if (response.ok) return readGrant(await response.json());
      await response.body?.cancel();
      const isFinal = response.status === 400 || response.status === 401;
      throw new SignInError(`token_exchange_failed_${response.status}`, { isFinal });
    } catch (error) {
      if (error instanceof SignInError) throw error;
      // The cause is dropped, because a parser's message may quote a token.
      throw new SignInError('token_exchange_failed');
    }
  }

  return {
    callbackAddress: isOnThisComputer(redirectUrl) ? new URL(redirectUrl) : null,

    signInAddress(state, verifier) {
      const url = new URL(authorizeUrl);
      const parameters = {
        response_type: 'code',
        client_id: clientId,
        redirect_uri: redirectUrl,
        state,
        code_challenge: createHash('sha256').update(verifier).digest('base64url'),
        code_challenge_method: 'S256',
        ...(settings.scope && { scope: settings.scope }),
      };
      for (const [name, value] of Object.entries(parameters)) url.searchParams.set(name, value);
      return url.href;
    },

    exchangeCode: (code, verifier) =>
      requestGrant({
        grant_type: 'authorization_code',
        code,
        code_verifier: verifier,
        redirect_uri: redirectUrl,
      }),

    refresh: (refreshToken) =>
      requestGrant({ grant_type: 'refresh_token', refresh_token: refreshToken }),
  };
}

function isOnThisComputer(address: string): boolean {
  const { protocol, hostname } = new URL(address);
  return protocol === 'http:' && (hostname === 'localhost' || hostname === '127.0.0.1');
}

function readGrant(answer: unknown): Grant {
  const { access_token, refresh_token, expires_in, account_label } = asRecord(answer);
  const accessToken = asText(access_token);
  if (!accessToken) throw new SignInError('token_exchange_missing_access_token');

  const claims = readClaims(accessToken);
  const expiresInSeconds = Number(expires_in ?? Number.NaN);
  const expirySeconds = Number.isFinite(expiresInSeconds)
    ? Date.now() / 1000 + expiresInSeconds
    : claims.exp;
  return {
    accessToken,
    refreshToken: asText(refresh_token),
    expiresAt:
      typeof expirySeconds === 'number' ? new Date(expirySeconds * 1000).toISOString() : null,
    accountLabel: asText(account_label) ?? profileEmail(claims),
  };
}

/** Doesn't verify the claims: they only label the account and say when the token expires. */
function readClaims(token: string): Record<string, unknown> {
  try {
    const [, payload = ''] = token.split('.');
    return asRecord(JSON.parse(Buffer.from(payload, 'base64url').toString('utf8')));
  } catch {
    // Not every token is a JWT.
    return {};
  }
}

/** Providers prefix the names of their own claims with their address. */
function profileEmail(claims: Record<string, unknown>): string | null {
  const name = Object.keys(claims).find((claim) => /(^|\/)profile$/.test(claim));
  return name ? asText(asRecord(claims[name]).email) : null;
}

function asRecord(value: unknown): Record<string, unknown> {
  return typeof value === 'object' && value ? (value as Record<string, unknown>) : {};
}

function asText(value: unknown): string | null {
  return typeof value === 'string' && value ? value : null;
}
