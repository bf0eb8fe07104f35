import { createHmac, randomBytes, randomInt, scrypt } from 'node:crypto';
import { promisify } from 'node:util';
import type { CloudRequests, CloudUser, SignedIn } from '#api/cloud.ts';
import type { Records } from '#disk/records.ts';
import { Refused, type Routes, requiredText } from '../http/routes.ts';
import { isSameSecret } from '../http/same-secret.ts';
import { say } from '../texts/index.ts';
import { PasswordTries } from './password-tries.ts';

export interface Account extends CloudUser {
  id: number;
  /** The salt and the hash. */
  password: string;
  invite_code: string;
  help_improve: boolean;
}

const MINIMUM_PASSWORD_LENGTH = 8;
/**
 * Random, because memories, skills and cookies are kept by account elsewhere on this computer. With running
 * numbers, a service that begins anew would give them to somebody else.
 */
const newId = () => randomInt(10 ** 9, 10 ** 10);
const deriveKey = promisify(scrypt) as (
  password: string,
  salt: string,
  length: number,
) => Promise<Buffer>;

export class Accounts {
  private readonly tries = new PasswordTries();

  constructor(
    private readonly records: Records,
    private readonly signingKey: string,
  ) {}

  private get table() {
    return this.records.table<Account>('users');
  }

  /** Returns null for a foreign token, or when the account no longer exists. */
  findByToken(token: string): Account | null {
    const [header = '', payload = '', signature = ''] = token.split('.');
    if (!isSameSecret(signature, this.sign(`${header}.${payload}`))) return null;
    const { id } = JSON.parse(Buffer.from(payload, 'base64url').toString());
    return this.table.get(id) ?? null;
  }

  async signUp(email: string, password: string, inviteCode?: string): Promise<SignedIn> {
    if (!/^[^\s@]+@[^\s@]+$/.test(email))
      throw new Refused(422, say('The e-mail address is not valid'));
    if (password.length < MINIMUM_PASSWORD_LENGTH) {
      throw new Refused(422, say('Password must be at least 8 characters'));
    }
    if (inviteCode && !this.table.all().some((account) => account.invite_code === inviteCode)) {
      throw new Refused(422, say('The invitation code is invalid'));
    }
    const hash = await hashPassword(password);
    // Checked after the `await`, so that two simultaneous sign-ups create only one account.
    if (this.findByEmail(email))
      throw new Refused(409, say('An account with this e-mail address already exists'));
    const id = newId();
    const [username = email] = email.split('@');
    return this.signedIn(
      this.table.put(id, {
        id,
        user_id: id,
        username,
        email,
        password: hash,
        invite_code: randomBytes(5).toString('hex'),
        help_improve: false,
      }),
    );
  }

  async signIn(email: string, password: string): Promise<SignedIn> {
    const account = this.findByEmail(email);
    const isRight =
      account && (await this.tries.check(() => isPassword(password, account.password)));
    if (!isRight) {
      throw new Refused(401, say('The e-mail address or the password is wrong'));
    }
    return this.signedIn(account);
  }

  update(account: Account, change: Partial<Account>): Account {
    return this.table.put(account.id, { ...account, ...change });
  }

  private findByEmail(email: string): Account | undefined {
    return this.table.all().find((one) => one.email.toLowerCase() === email.toLowerCase());
  }

  private signedIn(account: Account): SignedIn {
    const text = [
      { alg: 'HS256', typ: 'JWT' },
      { id: account.id, iat: Math.floor(Date.now() / 1000) },
    ]
      .map((part) => Buffer.from(JSON.stringify(part)).toString('base64url'))
      .join('.');
    return { token: `${text}.${this.sign(text)}`, ...publicUser(account) };
  }

  private sign(text: string): string {
    return createHmac('sha256', this.signingKey).update(text).digest('base64url');
  }
}

export function accountRoutes(accounts: Accounts): Routes<CloudRequests, Account> {
  return {
    'GET /api/v1/user/me': ({ caller }) => publicUser(caller),
    // There is no model behind this key, but runs can't start without one.
    'GET /api/v1/user/key': ({ caller }) => ({ value: `standalone-${caller.id}`, api_url: '' }),
    'GET /api/v1/user/invite-code': ({ caller }) => ({ invite_code: caller.invite_code }),
    'GET /api/v1/user/privacy': ({ caller }) => ({ help_improve: caller.help_improve }),
    'PUT /api/v1/user/privacy': ({ caller, body }) => {
      const { help_improve } = accounts.update(caller, {
        help_improve: body.help_improve === true,
      });
      return { help_improve };
    },
  };
}

/** The routes that need no token. */
export function signInRoutes(accounts: Accounts): Routes<CloudRequests, null> {
  return {
    'POST /api/v1/user/sign-up': ({ body }) =>
      accounts.signUp(
        requiredText(body, 'email').trim(),
        requiredText(body, 'password'),
        body.invite_code,
      ),
    'POST /api/v1/user/sign-in': ({ body }) =>
      accounts.signIn(requiredText(body, 'email').trim(), requiredText(body, 'password')),
  };
}

function publicUser({ username, email, user_id }: Account): CloudUser {
  return { username, email, user_id };
}

async function hashPassword(
  password: string,
  salt = randomBytes(16).toString('hex'),
): Promise<string> {
  return `${salt}:${(await deriveKey(password, salt, 32)).toString('hex')}`;
}

async function isPassword(password: string, stored: string): Promise<boolean> {
  const [salt] = stored.split(':');
  return isSameSecret(await hashPassword(password, salt), stored);
}
