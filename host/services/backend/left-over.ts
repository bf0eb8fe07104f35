import { readFile, rm } from 'node:fs/promises';
import { writeWholeFile } from '#disk/whole-file.ts';
import { endProcessTree, identify, stillRuns } from './process-tree.ts';

/**
 * Remembers the running backend on disk, so that the next start of the application can end one that
 * was left behind by a crash, and nothing else.
 */
export function createBackendRecord(file: string, warn: (text: string) => void) {
  let writing = Promise.resolve();

  async function write(port: number, pid: number): Promise<void> {
    const identity = await identify(pid);
    if (identity) await writeWholeFile(file, JSON.stringify({ port, ...identity }));
  }

  return {
    /** Goes on by itself: some systems take long to tell when a process began. */
    write(port: number, pid: number): void {
      writing = write(port, pid).catch((error: Error) =>
        warn(`[BACKEND] Could not note the process: ${error.message}`),
      );
    },

    async remove(): Promise<void> {
      await writing;
      await rm(file, { force: true });
    },

    /** Whether there was one to end. */
    async endLeftOver(patienceMs: number): Promise<boolean> {
      await writing;
      const record = parseRecord(await readFile(file, 'utf8').catch(() => ''));
      // Anybody may hold the port or the process id by now.
      if (!record || !(await stillRuns(record))) return false;
      await endProcessTree(record.pid, patienceMs);
      return true;
    },
  };
}

function parseRecord(text: string): { pid: number; startedAt: string } | null {
  try {
    const { pid, startedAt } = JSON.parse(text);
    // 0 and 1 name far more than one process when a whole group is ended.
    const isRecord = Number.isInteger(pid) && pid > 1 && typeof startedAt === 'string';
    return isRecord ? { pid, startedAt } : null;
  } catch {
    return null;
  }
}
