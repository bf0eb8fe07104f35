import { randomBytes } from 'node:crypto';
import { readFile } from 'node:fs/promises';
import { join } from 'node:path';
import { createTurns } from '#api/turns.ts';
import type { WorkspaceSecretBinding, WorkspaceSecretScope } from '#bridge/records.ts';
import { writeWholeFile } from '#disk/whole-file.ts';
import { lacksCppRuntime } from '#host/platform/index.ts';
import type { Service, ServiceContext } from '#host/services/service.ts';
import { ToldError } from '#host/texts/index.ts';
import type { GetCipher } from './shared-cipher.ts';

const MAXIMUM_VAULT_BYTES = 8 * 1024 * 1024;
const MAXIMUM_VALUE_BYTES = 65_536;
const SCOPE_FIELDS = ['account_scope_digest', 'space_id', 'revision_id', 'slot_id'] as const;
const RECORD_FIELDS = [
  ...SCOPE_FIELDS,
  'secret_ref',
  'encrypted_value',
  'created_at',
  'updated_at',
] as const;

type StoredSecret = Record<(typeof RECORD_FIELDS)[number], string>;

export type ResolvedSecret =
  { state: 'available'; value: string } | { state: 'missing' | 'needs_rebind' };

/** Unvalidated input. */
type Unchecked<Binding> = { [Field in keyof Binding]?: unknown };

export interface SecretVault extends Service {
  /** Only for the backend: the page can store secrets, but never read them. */
  resolve(binding: Unchecked<WorkspaceSecretBinding>): Promise<ResolvedSecret>;
  /** Deletes everything that was entered for a Space, which no longer exists. */
  forgetSpace(spaceId: string): Promise<void>;
}

/**
 * Stores the secrets that workspaces need on this computer. Each is bound to where it was entered
 * for.
 */
export function createSecretVault(
  { folders, log }: Pick<ServiceContext, 'folders' | 'log'>,
  getCipher: GetCipher,
): SecretVault {
  const file = join(folders.secure, 'workspace-secrets.json');
  const inTurn = createTurns();

  /**
   * Throws `refusal` when the vault can't be read, because a change would lose all that it
   * contains.
   */
  async function readRecords(refusal: 'vaultDamaged' | 'vaultLocked'): Promise<StoredSecret[]> {
    const bytes = await readFile(file).catch((error: NodeJS.ErrnoException) =>
      error.code === 'ENOENT' ? null : error,
    );
    if (bytes === null) return [];
    const records = bytes instanceof Error ? null : parseVault(bytes);
    if (records) return records;
    log.error(`[SECRETS] Unreadable vault; move the file away to start a new one: ${file}`);
    throw new ToldError(refusal);
  }

  async function writeRecords(records: StoredSecret[]): Promise<void> {
    const vault = JSON.stringify({ version: 1, records });
    if (Buffer.byteLength(vault) > MAXIMUM_VAULT_BYTES) throw new ToldError('vaultFull');
    await writeWholeFile(file, vault);
  }

  async function put(
    secret: WorkspaceSecretScope & { value: string },
  ): Promise<WorkspaceSecretBinding> {
    const scope = checkedScope(secret);
    const cipher = await getCipher();
    if (!cipher && lacksCppRuntime()) throw new ToldError('noCppRuntime', process.arch);
    if (!cipher) throw new ToldError('noEncryption');
    const bytes = typeof secret.value === 'string' ? Buffer.byteLength(secret.value) : 0;
    if (bytes < 1 || bytes > MAXIMUM_VALUE_BYTES) {
      throw new Error('Workspace secret value size is invalid');
    }

    const now = new Date().toISOString();
    const status = {
      secret_ref: `wsvault_${randomBytes(24).toString('base64url')}`,
      ...scope,
      created_at: now,
      updated_at: now,
    };
    await inTurn(async () => {
      const records = await readRecords('vaultDamaged');
      const added = { ...status, encrypted_value: cipher.encrypt(secret.value) };
      await writeRecords([...records, added]);
    });
    return { ...status, state: 'available' };
  }

  async function remove(binding: WorkspaceSecretBinding): Promise<WorkspaceSecretBinding> {
    const scope = checkedScope(binding);
    const { secret_ref } = binding;
    if (typeof secret_ref !== 'string' || !/^wsvault_[\w-]{32}$/.test(secret_ref)) {
      throw new Error('Workspace secret reference is invalid');
    }
    await inTurn(async () => {
      const records = await readRecords('vaultLocked');
      const held = records.find((record) => record.secret_ref === secret_ref);
      if (!held) return;
      if (!isSameScope(held, scope)) {
        throw new Error('Workspace secret reference does not match its binding scope');
      }
      const rest = records.filter((record) => record !== held);
      await writeRecords(rest);
    });
    return { secret_ref, ...scope, state: 'missing' };
  }

  return {
    operations: { 'workspace-secret-put': put, 'workspace-secret-delete': remove },

    forgetSpace: (spaceId) =>
      inTurn(async () => {
        const records = await readRecords('vaultLocked');
        const rest = records.filter(({ space_id }) => space_id !== spaceId);
        if (rest.length === records.length) return;
        await writeRecords(rest);
      }),

    async resolve(binding) {
      const records = await readRecords('vaultDamaged');
      const held = records.find((record) => record.secret_ref === binding.secret_ref);
      if (!held) return { state: 'missing' };
      if (!isSameScope(held, binding)) return { state: 'needs_rebind' };
      const cipher = await getCipher();
      if (!cipher) return { state: 'needs_rebind' };
      try {
        return { state: 'available', value: cipher.decrypt(held.encrypted_value) };
      } catch {
        // Encrypted with a key that this computer no longer has.
        return { state: 'needs_rebind' };
      }
    },
  };
}

function checkedScope(given: WorkspaceSecretScope): WorkspaceSecretScope {
  const { account_scope_digest, space_id, revision_id, slot_id } = given;
  if (typeof account_scope_digest !== 'string' || !/^[\da-f]{64}$/.test(account_scope_digest)) {
    throw new Error('Workspace secret account scope digest is invalid');
  }
  for (const [name, id] of Object.entries({ space_id, revision_id, slot_id })) {
    if (typeof id !== 'string' || !/^\P{Cc}{1,256}$/u.test(id)) {
      throw new Error(`Workspace secret ${name} is invalid`);
    }
  }
  return { account_scope_digest, space_id, revision_id, slot_id };
}

function isSameScope(held: StoredSecret, given: Unchecked<WorkspaceSecretScope>): boolean {
  return SCOPE_FIELDS.every((field) => held[field] === given[field]);
}

/** Returns null when the vault is damaged in any way. */
function parseVault(bytes: Buffer): StoredSecret[] | null {
  if (bytes.length > MAXIMUM_VAULT_BYTES) return null;
  try {
    const { version, records } = JSON.parse(bytes.toString('utf8'));
    const isWhole =
      version === 1 &&
      Array.isArray(records) &&
      records.every((record) => RECORD_FIELDS.every((field) => typeof record[field] === 'string'));
    return isWhole ? records : null;
  } catch {
    return null;
  }
}
