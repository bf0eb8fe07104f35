import { execFile } from 'node:child_process';
import { createCipheriv, createDecipheriv, randomBytes } from 'node:crypto';
import { readdir, readFile } from 'node:fs/promises';
import { createRequire } from 'node:module';
import { homedir } from 'node:os';
import { join } from 'node:path';
import { setTimeout as sleep } from 'node:timers/promises';
import { promisify } from 'node:util';
import { takeInstanceLock } from './single-instance.ts';

export interface SecretCipher {
  encrypt(text: string): string;
  /** Throws when the text was sealed with another key or was changed. */
  decrypt(sealed: string): string;
}

/** Long enough for a user whom the system asks to unlock the keyring. */
const keyringLimitMs = 60_000;

/**
 * A cipher whose key lies in the operating system's keyring. Null while there is no keyring, it stays
 * locked, or it keeps its content in the clear. The system may ask the user to unlock it: call this
 * when a secret is first needed, not while the application starts.
 */
export async function openSecretCipher(): Promise<SecretCipher | null> {
  try {
    const key = (await askKeyring('read')) ?? (await createKey());
    return (await isKeptInClear(key)) ? null : cipherWith(Buffer.from(key, 'base64url'));
  } catch {
    return null;
  }
}

/** One process at a time: of two keys written at once the keyring would keep only the later. */
async function createKey(): Promise<string> {
  const deadline = Date.now() + keyringLimitMs;
  while (Date.now() < deadline) {
    const lock = await takeInstanceLock(join(homedir(), '.quelix', 'keyring'), () => true);
    if (!lock) {
      await sleep(100);
      continue;
    }
    try {
      const key = await askKeyring('create');
      if (key) return key;
      break;
    } finally {
      await lock.release();
    }
  }
  throw new Error('The keyring did not keep the key.');
}

/**
 * Runs in a process of its own, because a call to the keyring blocks until the system answers. Only
 * the Secret Service counts on Linux: the kernel's own key store is empty after a restart.
 */
const keyringProgram = `
  const [library, task] = process.argv.slice(1);
  const { Entry } = require(library);
  const entry = new Entry('Quelix', 'secret-key', { linux: { store: 'secret-service' } });
  if (task === 'create' && !entry.getPassword()) {
    entry.setPassword(require('node:crypto').randomBytes(32).toString('base64url'));
  }
  process.stdout.write(entry.getPassword() ?? '');
`;

async function askKeyring(task: 'read' | 'create'): Promise<string | null> {
  const require = createRequire(import.meta.url);
  const library = require.resolve('@napi-rs/keyring');
  const { stdout } = await promisify(execFile)(
    process.execPath,
    ['--input-type=commonjs', '--eval', keyringProgram, library, task],
    { timeout: keyringLimitMs, killSignal: 'SIGKILL', windowsHide: true },
  );
  if (stdout === '') return null;
  if (!/^[\w-]{43}$/.test(stdout)) throw new Error('The key in the keyring is damaged.');
  return stdout;
}

/** A keyring without a password is a readable file on some Linux desktops. */
async function isKeptInClear(key: string): Promise<boolean> {
  if (process.platform !== 'linux') return false;
  const data = process.env.XDG_DATA_HOME || join(homedir(), '.local', 'share');
  const folder = join(data, 'keyrings');
  const names = await readdir(folder).catch(() => []);
  const files = await Promise.all(
    names.map((name) => readFile(join(folder, name), 'latin1').catch(() => '')),
  );
  return files.some((text) => text.includes(key));
}

const version = 'v1';
const nonceBytes = 12;
const tagBytes = 16;

function cipherWith(key: Uint8Array): SecretCipher {
  return {
    encrypt(text) {
      const nonce = randomBytes(nonceBytes);
      const cipher = createCipheriv('aes-256-gcm', key, nonce);
      const sealed = Buffer.concat([cipher.update(text, 'utf8'), cipher.final()]);
      const bytes = Buffer.concat([nonce, cipher.getAuthTag(), sealed]);
      return `${version}.${bytes.toString('base64url')}`;
    },
    decrypt(sealed) {
      const [form, text] = sealed.split('.');
      if (form !== version || !text) throw new Error('Not a secret that this version can read.');
      const bytes = Buffer.from(text, 'base64url');
      const decipher = createDecipheriv('aes-256-gcm', key, bytes.subarray(0, nonceBytes), {
        authTagLength: tagBytes,
      });
      decipher.setAuthTag(bytes.subarray(nonceBytes, nonceBytes + tagBytes));
      const clear = decipher.update(bytes.subarray(nonceBytes + tagBytes));
      return Buffer.concat([clear, decipher.final()]).toString('utf8');
    },
  };
}
