import { execFile } from 'node:child_process';
import { createCipheriv, createDecipheriv, randomBytes } from 'node:crypto';
import { existsSync } from 'node:fs';
import { readdir, readFile } from 'node:fs/promises';
import { createRequire } from 'node:module';
import { homedir } from 'node:os';
import { join } from 'node:path';
import { setTimeout as sleep } from 'node:timers/promises';
import { promisify } from 'node:util';
import { takeInstanceLock } from './single-instance.ts';

export interface SecretCipher {
  encrypt(text: string): string;
  /** Throws when the text was encrypted with another key or has been changed. */
  decrypt(sealed: string): string;
}

/** Leaves the user time to unlock the keyring when the system asks. */
const keyringLimitMs = 60_000;

/**
 * Returns a cipher whose key is kept in the operating system's keyring, or null when there is no
 * keyring, it stays locked, or it stores its contents unencrypted. The system may ask the user to
 * unlock it, so call this when a secret is first needed, not at startup.
 */
export async function openSecretCipher(): Promise<SecretCipher | null> {
  try {
    const key = (await askKeyring('read')) ?? (await createKey());
    return (await isKeptInClear(key)) ? null : cipherWith(Buffer.from(key, 'base64url'));
  } catch {
    return null;
  }
}

/** Whether Windows can't use its keyring for this reason. Nothing else here needs this library. */
export function lacksCppRuntime(platform = process.platform, env = process.env): boolean {
  if (platform !== 'win32') return false;
  const system = join(env.SystemRoot ?? 'C:\\Windows', 'System32');
  return !existsSync(join(system, 'vcruntime140.dll'));
}

/** Takes a lock: of two keys written at the same time, the keyring would keep only the later one. */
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
  throw new Error('The keyring did not store the key.');
}

/**
 * Runs in a separate process, because a call to the keyring blocks until the system answers. On
 * Linux only the Secret Service will do: the kernel's key store is emptied at each restart.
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

/** On some Linux desktops, a keyring without a password is a plain file. */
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
      if (form !== version || !text) throw new Error("This version can't read this secret.");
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
