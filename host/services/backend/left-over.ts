import { readFile, rm } from 'node:fs/promises';
import { writeWholeFile } from '#disk/whole-file.ts';
import { endProcessTree, identify, stillRuns } from './process-tree.ts';

/**
 * Records the running backend on disk, so that the next start can end exactly that process if a
 * crash has left it behind.
 */
export function createBackendRecord(file: string, warn: (text: string) => void) {
  let writing = Promise.resolve();

  async function write(port: number, pid: number): Promise<void> {
    const identity = await identify(pid);
    if (identity) await writeWholeFile(file, JSON.stringify({ port, ...identity }));
  }

  return {
    /** Runs in the background, because finding out a process's start time can take long. */
    write(port: number, pid: number): void {
      writing = write(port, pid).catch((error: Error) =>
        warn(`[BACKEND] Could not note the process: ${error.message}`),
      );
    },

    async remove(): Promise<void> {
      await writing;
      await rm(file, { force: true });
    },

    /** Returns whether there was a backend to end. */
    async endLeftOver(patienceMs: number): Promise<boolean> {
      await writing;
      const record = parseRecord(await readFile(file, 'utf8').catch(() => ''));
      // Another program may have the port or the process id by now.
      if (!record || !(await stillRuns(record))) return false;
      await endProcessTree(record.pid, patienceMs);
      return true;
    },
  };
}

function parseRecord(text: string): { pid: number; startedAt: string } | null {
  try {
    const { pid, startedAt } = JSON.parse(text);
    // With 0 or 1, far more than one process group would be ended.
    const isRecord = Number.isInteger(pid) && pid > 1 && typeof startedAt === 'string';
    return isRecord ? { pid, startedAt } : null;
  } catch {
    return null;
  }
}
