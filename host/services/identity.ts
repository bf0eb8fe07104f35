import { randomUUID } from 'node:crypto';
import { link, mkdir, readFile, rm, writeFile } from 'node:fs/promises';
import { dirname } from 'node:path';
import type { Service, ServiceContext } from './service.ts';

const ID = /^desk_[A-Za-z0-9_-]{16,128}$/;

/** The name under which this installation is known to the cloud service, the same for good. */
export function createIdentity({ folders }: Pick<ServiceContext, 'folders'>): Service {
  const path = folders.desktopInstanceId;
  let known: Promise<string> | null = null;

  async function find(legacyId?: string): Promise<string> {
    const id = (await readIfAny(path)) ?? (await create(legacyId));
    if (!ID.test(id)) throw new Error('Desktop instance identity file is invalid');
    return id;
  }

  async function create(legacyId?: string): Promise<string> {
    const id =
      legacyId && ID.test(legacyId) ? legacyId : `desk_${randomUUID().replaceAll('-', '')}`;
    const draft = `${path}.${randomUUID()}.tmp`;
    await mkdir(dirname(path), { recursive: true, mode: 0o700 });
    try {
      await writeFile(draft, id, { mode: 0o600, flush: true });
      // Unlike renaming, it leaves the file of another writer who was first, and never a half one.
      await link(draft, path).catch((error: NodeJS.ErrnoException) => {
        if (error.code !== 'EEXIST') throw error;
      });
    } finally {
      await rm(draft, { force: true });
    }
    return readFile(path, 'utf8');
  }

  return {
    operations: {
      'get-desktop-instance-id'(legacyId) {
        known ??= find(legacyId).catch((error) => {
          known = null;
          throw error;
        });
        return known;
      },
    },
  };
}

async function readIfAny(path: string): Promise<string | null> {
  return readFile(path, 'utf8').catch((error: NodeJS.ErrnoException) => {
    if (error.code === 'ENOENT') return null;
    throw error;
  });
}
