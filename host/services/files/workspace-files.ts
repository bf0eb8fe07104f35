/*
 * Answers two questions about the workspace: which of the given relative paths are real files in
 * it, and which backups lie beside given files. Both let the accepted paths decide first whether a
 * location may be looked at, then work on the disk in parallel. Single files that can't be found
 * are left out or reported as missing instead of failing the whole request.
 */
import { lstat, readdir, realpath, stat } from 'node:fs/promises';
import { basename, dirname, isAbsolute, join } from 'node:path';
import type { HostOperations } from '#bridge/contract.ts';
import type { FileBackups } from '#bridge/records.ts';
import { isInside } from '#disk/inside.ts';
import type { Log } from '#host/log.ts';
import { type AcceptedPaths, RefusedPath } from './accepted-paths.ts';
import { readFileEntry, sortByPath } from './file-entries.ts';

const MAXIMUM_ASKED = 500;
const BACKUP_ENDING = /^\.\d{8}_\d{6}\.bak$/;

/** Finds files in the user's workspace, and the backups that agents leave beside them. */
export function workspaceFileOperations(accepted: AcceptedPaths, log: Log): HostOperations {
  return {
    async 'get-workspace-file-list'(root, relativePaths) {
      // Checks the values at run time, since the declared types guarantee nothing about what the
      // page sends. Too many paths are an error rather than a shortened list.
      const isValid =
        typeof root === 'string' &&
        Array.isArray(relativePaths) &&
        relativePaths.length <= MAXIMUM_ASKED &&
        relativePaths.every((path) => typeof path === 'string');
      if (!isValid) throw new Error('Invalid workspace file resolver request');
      if (relativePaths.length === 0) return [];
      try {
        const folder = await accepted.find(root, ['roots', 'app']);
        const asked = relativePaths.filter((path) => !isAbsolute(path));
        const found = await Promise.all(
          asked.map(async (path) => {
            const place = join(folder, path);
            // Resolves ".." and linked folders before the comparison, so a path that leads out of
            // the folder is dropped like a missing one.
            const file = await realpath(place).catch(() => null);
            if (file === null || !isInside(folder, file)) return null;
            // Leaves out links, which show files from elsewhere.
            return (await lstat(place)).isFile() ? file : null;
          }),
        );
        // Different spellings, such as "a/b" and "a/./b", resolve to the same file, which is
        // listed once.
        const files = new Set(found.filter((file) => file !== null));
        const entries = await Promise.all([...files].map((file) => readFileEntry(file, folder)));
        return sortByPath(entries.filter((entry) => entry !== null));
      } catch (error) {
        // A root outside the accepted places is reported to the caller; other failures look like
        // an empty workspace.
        if (error instanceof RefusedPath && error.reason === 'outside') throw error;
        return [];
      }
    },

    async 'review-list-backups'(paths) {
      /** Cached, because many files are in the same folder. */
      const folders = new Map<string, Promise<string[]>>();
      // Stores the promise rather than its result, so that searches running at the same time share
      // one reading. An unreadable folder counts as empty.
      const namesIn = (folder: string) => {
        const names = folders.get(folder) ?? readdir(folder).catch(() => []);
        folders.set(folder, names);
        return names;
      };

      async function findBackups(path: string): Promise<FileBackups> {
        // Backups remain when their file is deleted.
        const place = await accepted.findPlace(path, ['roots', 'listed']).catch(() => null);
        if (place === null) return { path, exists: false, size: null, backups: [] };
        const stats = await stat(place).catch(() => null);
        const file = stats?.isFile() ? stats : null;
        const folder = dirname(place);
        const name = basename(place);
        // The whole rest of the name must match: for "a.txt", a backup of "a.txt.old" also starts
        // with the name but is left out.
        const names = (await namesIn(folder)).filter(
          (other) => other.startsWith(name) && BACKUP_ENDING.test(other.slice(name.length)),
        );
        // The digits have a fixed width, so sorting by name puts the lowest time stamp first.
        // `filter` has made a new array, so the cached list keeps its order.
        const backups = names.sort().map(async (backup) => {
          const path = join(folder, backup);
          // A backup that vanishes after the listing stays in the result with size 0.
          const size = await stat(path).then(
            (stats) => stats.size,
            () => 0,
          );
          return { path, size };
        });
        const [exists, size] = [file !== null, file?.size ?? null];
        return { path, exists, size, backups: await Promise.all(backups) };
      }

      try {
        // The searches handle missing files themselves. Whatever still fails empties the whole
        // answer and is only logged.
        return await Promise.all(paths.map(findBackups));
      } catch (error) {
        log.error(`review-list-backups failed ${error}`);
        return [];
      }
    },
  };
}
