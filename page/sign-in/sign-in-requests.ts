import type { CloudUser, SignedIn } from '#api/cloud.ts';
import { getAuthStore, isSameUser, type SignIn } from '#page/foundation/account/auth-store.ts';
import { cloudGet, cloudPost } from '#page/foundation/requests/cloud.ts';
import { RequestError, reasonOf } from '#page/foundation/requests/service-response.ts';
import { logOut } from './log-out.ts';

/** The cloud refused, and would do so again. */
export class SignInRefused extends Error {
  override readonly name = 'SignInRefused';
  /** The service's own words; they may be missing. */
  readonly reason: string | undefined;

  constructor(reason?: string) {
    super(reason ?? 'The sign-in was refused');
    this.reason = reason;
  }
}

export function signIn(email: string, password: string): Promise<SignIn> {
  return readSession(cloudPost('/api/v1/user/sign-in', { email, password }));
}

export function signUp(email: string, password: string, inviteCode?: string): Promise<SignIn> {
  const account = { email, password, invite_code: inviteCode || undefined };
  return readSession(cloudPost('/api/v1/user/sign-up', account));
}

/** Signs in with an access token of the authentication service, and creates a missing account. */
export function signInWithProvider(accessToken: string, inviteCode?: string): Promise<SignIn> {
  const proof = { access_token: accessToken, invite_code: inviteCode || undefined };
  return readSession(cloudPost('/api/v1/user/sign-in/provider', proof));
}

export async function fetchSignedInUser(token: string): Promise<SignIn> {
  const user = cloudGet('/api/v1/user/me', undefined, { Authorization: `Bearer ${token}` });
  return readSession(user.then((answer: CloudUser) => ({ ...answer, token })));
}

/** Starts or renews the session. The sign-in page then moves on by itself. */
export async function completeSignIn(session: SignIn): Promise<void> {
  const last = getAuthStore();
  // The last user never logged out: their login had expired.
  if (last.user_id !== null && !isSameUser(last, session)) await logOut();
  // Clear this first: a session that has it is signed out at once.
  getAuthStore().setLocalProxyValue(null);
  getAuthStore().setAuth(session);
}

async function readSession(answer: Promise<SignedIn>): Promise<SignIn> {
  try {
    const session = (await answer) as Partial<SignedIn> & { text?: string };
    const { token, username = null, email = null, user_id } = session ?? {};
    // A refusal of the cloud may look like success.
    if (typeof token !== 'string' || !token) throw new SignInRefused(session?.text);
    return { token, username, email, user_id };
  } catch (error) {
    if (!(error instanceof RequestError) || error.status < 400 || error.status > 499) throw error;
    // The screen says itself that e-mail address or password are wrong.
    if (error.status === 401) throw new SignInRefused();
    throw new SignInRefused(reasonOf(error, '') || undefined);
  }
}
