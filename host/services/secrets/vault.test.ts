import { mkdir, mkdtemp, readFile, rm, stat, writeFile } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { findFolders } from '#host/folders.ts';
import type { SecretCipher } from '#host/platform/index.ts';
import { shareCipher } from './shared-cipher.ts';
import { createSecretVault } from './vault.ts';

const scope = {
  account_scope_digest: 'a'.repeat(64),
  space_id: 'space',
  revision_id: 'revision',
  slot_id: 'API_KEY',
};
const secret = { ...scope, value: 'hunter2 ' };

let home: string;
let file: string;
let cipher: SecretCipher | null;

beforeEach(async () => {
  home = await mkdtemp(join(tmpdir(), 'quelix-vault-'));
  file = join(home, '.quelix', 'secure', 'workspace-secrets.json');
  cipher = cipherOf('key');
});
afterEach(() => rm(home, { recursive: true }));

function cipherOf(key: string): SecretCipher {
  return {
    encrypt: (text) => `${key}:${Buffer.from(text).toString('base64')}`,
    decrypt(sealed) {
      const [sealedWith, text = ''] = sealed.split(':');
      if (sealedWith !== key) throw new Error('Another key');
      return Buffer.from(text, 'base64').toString();
    },
  };
}

function openVault() {
  const folders = findFolders({ platform: 'linux', env: {}, home });
  const log = { info: vi.fn(), warn: vi.fn(), error: vi.fn() };
  const vault = createSecretVault({ folders, log }, async () => cipher);
  const put = vault.operations['workspace-secret-put'];
  const remove = vault.operations['workspace-secret-delete'];
  if (!put || !remove) throw new Error('The page could not reach the vault');
  return { vault, log, put, remove };
}

async function damage(text = '{"version":1,"records":[{}]}'): Promise<void> {
  await mkdir(join(file, '..'), { recursive: true });
  await writeFile(file, text);
}

test('a secret is returned only for its own binding, until it is deleted', async () => {
  const { vault, put, remove } = openVault();
  const stored = await put(secret);
  expect(stored).toMatchObject({ ...scope, state: 'available' });
  expect(stored).not.toHaveProperty('value');
  expect(stored).not.toHaveProperty('encrypted_value');
  expect(await readFile(file, 'utf8')).not.toContain('hunter2');
  expect((await stat(file)).mode & 0o777).toBe(0o600);

  expect(await vault.resolve(stored)).toEqual({ state: 'available', value: 'hunter2 ' });
  const elsewhere = { ...stored, space_id: 'other' };
  expect(await vault.resolve(elsewhere)).toEqual({ state: 'needs_rebind' });
  await expect(remove(elsewhere)).rejects.toThrow(
    'Workspace secret reference does not match its binding scope',
  );

  const binding = { ...scope, secret_ref: stored.secret_ref };
  expect(await remove(binding)).toEqual({ ...binding, state: 'missing' });
  expect(await vault.resolve(stored)).toEqual({ state: 'missing' });
  expect(await remove(binding)).toEqual({ ...binding, state: 'missing' });
});

test('the secrets of a deleted Space are deleted, and no others', async () => {
  const { vault, put } = openVault();
  const gone = [await put(secret), await put({ ...secret, slot_id: 'OTHER' })];
  const kept = await put({ ...secret, space_id: 'another' });
  await vault.forgetSpace(scope.space_id);
  const states = await Promise.all([...gone, kept].map((one) => vault.resolve(one)));
  expect(states.map(({ state }) => state)).toEqual(['missing', 'missing', 'available']);
});

test('a secret that can’t be decrypted here must be entered again', async () => {
  const { vault, put } = openVault();
  const stored = await put(secret);
  cipher = cipherOf('new key');
  expect(await vault.resolve(stored)).toEqual({ state: 'needs_rebind' });
  cipher = null;
  expect(await vault.resolve(stored)).toEqual({ state: 'needs_rebind' });
});

test('an invalid secret is refused with the first reason', async () => {
  const { put } = openVault();
  await damage();
  const faults: { refusal: string; wrong?: Partial<typeof secret>; noKeyring?: true }[] = [
    {
      refusal: 'Workspace secret account scope digest is invalid',
      wrong: { account_scope_digest: 'A'.repeat(64) },
    },
    { refusal: 'Workspace secret space_id is invalid', wrong: { space_id: '' } },
    { refusal: 'Workspace secret revision_id is invalid', wrong: { revision_id: 'x'.repeat(257) } },
    { refusal: 'Workspace secret slot_id is invalid', wrong: { slot_id: 'line\nbreak' } },
    {
      refusal: 'OS-level encryption is unavailable; refusing plaintext storage',
      noKeyring: true,
    },
    { refusal: 'Workspace secret value size is invalid', wrong: { value: 'é'.repeat(32_769) } },
    { refusal: 'Workspace secret vault is corrupted and must be recovered' },
  ];
  for (const [index, { refusal }] of faults.entries()) {
    const left = faults.slice(index);
    cipher = left.some(({ noKeyring }) => noKeyring) ? null : cipherOf('key');
    const request = Object.assign({}, secret, ...left.map(({ wrong }) => wrong));
    await expect(put(request)).rejects.toThrow(refusal);
  }
  await expect(put({ ...secret, value: '' })).rejects.toThrow('value size is invalid');
});

test('a damaged vault is left as it is, and its place is logged', async () => {
  const { vault, log, remove } = openVault();
  for (const text of ['', '{"version":1', 'null', '{"version":1,"records":[{}]}']) {
    await damage(text);
    const binding = { ...scope, secret_ref: `wsvault_${'x'.repeat(32)}` };
    await expect(remove(binding)).rejects.toThrow(
      'Workspace secret vault must be recovered before deleting records',
    );
    await expect(vault.resolve(binding)).rejects.toThrow('must be recovered');
    expect(await readFile(file, 'utf8')).toBe(text);
  }
  expect(log.error).toHaveBeenCalledWith(expect.stringContaining(file));
});

test('a full vault accepts nothing more, but still returns what it contains', async () => {
  const { vault, put, remove } = openVault();
  const first = await put({ ...secret, value: 'x'.repeat(65_536) });
  const { records } = JSON.parse(await readFile(file, 'utf8'));
  const copies = Array.from({ length: 94 }, (_, n) => ({ ...records[0], secret_ref: `copy ${n}` }));
  await writeFile(file, JSON.stringify({ version: 1, records: [...records, ...copies] }));

  await expect(put({ ...secret, value: 'x'.repeat(65_536) })).rejects.toThrow(
    'Workspace secret vault is full',
  );
  expect(await vault.resolve(first)).toMatchObject({ state: 'available' });
  await remove(first);
  await put({ ...secret, value: 'x'.repeat(65_536) });
});

test('simultaneous changes are all kept', async () => {
  const { vault, put, remove } = openVault();
  const old = await Promise.all([put(secret), put(secret), put(secret)]);
  const [kept, ...deleted] = old;
  const [added] = await Promise.all([put({ ...secret, value: 'new' }), ...deleted.map(remove)]);
  const states = await Promise.all(
    [kept, added, ...deleted].map((one) => vault.resolve(one ?? {})),
  );
  expect(states.map(({ state }) => state)).toEqual([
    'available',
    'available',
    'missing',
    'missing',
  ]);
});

test('the keyring is opened once for all callers, and only again if it stayed locked', async () => {
  const open = vi.fn(async () => cipher);
  const getCipher = shareCipher(open);
  cipher = null;
  expect(await Promise.all([getCipher(), getCipher()])).toEqual([null, null]);
  expect(open).toHaveBeenCalledTimes(1);
  cipher = cipherOf('key');
  expect(await Promise.all([getCipher(), getCipher()])).toEqual([cipher, cipher]);
  expect(await getCipher()).toBe(cipher);
  expect(open).toHaveBeenCalledTimes(2);
});
