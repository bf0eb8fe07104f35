import { randomUUID } from 'node:crypto';
import { readFile } from 'node:fs/promises';
import { createWholeFile, readTextIfAny } from '#disk/whole-file.ts';
import type { Service, ServiceContext } from './service.ts';

const ID = /^desk_[A-Za-z0-9_-]{16,128}$/;

/** Provides the permanent id under which the cloud service knows this installation. */
export function createIdentity({ folders }: Pick<ServiceContext, 'folders'>): Service {
  const path = folders.desktopInstanceId;
  let known: Promise<string> | null = null;

  async function find(legacyId?: string): Promise<string> {
    const id = (await readTextIfAny(path)) ?? (await create(legacyId));
    if (!ID.test(id)) throw new Error('Desktop instance identity file is invalid');
    return id;
  }

  async function create(legacyId?: string): Promise<string> {
    const id =
      legacyId && ID.test(legacyId) ? legacyId : `desk_${randomUUID().replaceAll('-', '')}`;
    // Another process may have created it first.
    return (await createWholeFile(path, id)) ? id : readFile(path, 'utf8');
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
