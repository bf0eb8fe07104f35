import { readFile, rm } from 'node:fs/promises';
import { createWholeFile } from '#disk/whole-file.ts';
import { identify, type ProcessIdentity, stillRuns } from '#host/services/backend/index.ts';

/** Lets only one process install at a time. Ignores the lock of a process that is gone. */
export function createInstallationLock(file: string) {
  async function isHeld(): Promise<boolean> {
    const holder = await readHolder(file);
    return holder !== null && (await stillRuns(holder));
  }

  return {
    isHeld,

    /** Returns false when another process is installing. */
    async take(): Promise<boolean> {
      if (await isHeld()) return false;
      await rm(file, { force: true });
      return createWholeFile(file, JSON.stringify(await identify(process.pid)));
    },

    release: () => rm(file, { force: true }),
  };
}

async function readHolder(file: string): Promise<ProcessIdentity | null> {
  try {
    return JSON.parse(await readFile(file, 'utf8'));
  } catch {
    return null;
  }
}
