import { randomUUID } from 'node:crypto';
import { link, mkdir, readFile, rm, writeFile } from 'node:fs/promises';
import { dirname } from 'node:path';
import { identify, type ProcessIdentity, stillRuns } from '#host/services/backend/index.ts';

/** Lets one process at a time install. The lock of a process that is gone counts as none. */
export function createInstallationLock(file: string) {
  async function isHeld(): Promise<boolean> {
    const holder = await readHolder(file);
    return holder !== null && (await stillRuns(holder));
  }

  return {
    isHeld,

    /** False when another process is installing. */
    async take(): Promise<boolean> {
      if (await isHeld()) return false;
      await rm(file, { force: true });
      await mkdir(dirname(file), { recursive: true, mode: 0o700 });
      const own = `${file}.${randomUUID()}`;
      await writeFile(own, JSON.stringify(await identify(process.pid)), { mode: 0o600 });
      try {
        // Fails when it is there, and shows the others the whole content at once.
        await link(own, file);
        return true;
      } catch (error) {
        if ((error as NodeJS.ErrnoException).code === 'EEXIST') return false;
        throw error;
      } finally {
        await rm(own, { force: true });
      }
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
