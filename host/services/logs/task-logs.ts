import { lstat, readdir } from 'node:fs/promises';
import { basename, join } from 'node:path';
import type { AccountId } from '#api/user.ts';
import { accountFolderName, safeId, userFolderName } from '#disk/folder-names.ts';
import type { Folders } from '#host/folders.ts';
import { type ArchiveEntry, entriesOf } from './archive.ts';
import { maskJson, readMasked } from './secrets-in-logs.ts';

const JOURNAL = '.jsonl';

/**
 * Finds what agents logged. An outside agent backend writes a folder for each task; the one that
 * comes with the application keeps a journal of each run, by account.
 */
export function createTaskLogs(folders: Folders, account: () => AccountId) {
  const ownJournals = () => join(folders.journals, accountFolderName(account()));

  function journalEntry(path: string): ArchiveEntry {
    return {
      name: join(`task_${basename(path, JOURNAL)}`, 'journal.jsonl'),
      open: () => readMasked([path], maskJson),
    };
  }

  return {
    async all(email: string): Promise<ArchiveEntry[]> {
      const folder = join(folders.settings, userFolderName(email));
      const found = await readdir(folder, { withFileTypes: true }).catch(() => []);
      const tasks = found.filter((entry) => entry.isDirectory() && entry.name.startsWith('task_'));
      const entries = await Promise.all(tasks.map(({ name }) => entriesOf(join(folder, name))));

      const journals = ownJournals();
      const names = await readdir(journals).catch(() => []);
      const own = names.filter((name) => name.endsWith(JOURNAL));
      return [...entries.flat(), ...own.map((name) => journalEntry(join(journals, name)))];
    },

    /** Returns null if the task has no log. */
    async ofTask(email: string, taskId: string): Promise<ArchiveEntry[] | null> {
      const folder = folders.taskLog(email, taskId);
      if ((await lstat(folder).catch(() => null))?.isDirectory()) return entriesOf(folder);
      const journal = join(ownJournals(), `${safeId(taskId)}${JOURNAL}`);
      const found = await lstat(journal).catch(() => null);
      return found?.isFile() ? [journalEntry(journal)] : null;
    },
  };
}
