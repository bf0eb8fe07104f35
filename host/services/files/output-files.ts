import { lstat, mkdir, realpath, rm } from 'node:fs/promises';
import { isAbsolute, join, normalize, relative, sep } from 'node:path';
import type { HostOperations } from '#bridge/contract.ts';
import type { FileEntry } from '#bridge/records.ts';
import { isInside, realPlace } from '#disk/inside.ts';
import type { Folders } from '#host/folders.ts';
import type { Log } from '#host/log.ts';
import type { AcceptedPaths } from './accepted-paths.ts';
import { listFiles } from './file-entries.ts';

interface OutputFilesOptions {
  accepted: AcceptedPaths;
  folders: Folders;
  log: Log;
}

/** Manages what tasks leave in the application's own folders: results and logs. */
export function outputFileOperations({
  accepted,
  folders,
  log,
}: OutputFilesOptions): HostOperations {
  /** The page may read the files that it is told about. */
  async function listAndAccept(folder: string, above: string): Promise<FileEntry[]> {
    const place = await findOwnFolder(folder, above);
    const files = place === null ? [] : await listFiles(place);
    accepted.list(files.map(({ path }) => path));
    return files;
  }

  /** Returns false when there was nothing to remove. */
  async function remove(folder: string, above: string): Promise<boolean> {
    const place = await findOwnFolder(folder, above);
    if (place === null) return false;
    await rm(place, { recursive: true });
    return true;
  }

  return {
    async 'get-project-folder-path'(email, projectId) {
      const folder = folders.projectFolder(email, projectId);
      await mkdir(folder, { recursive: true, mode: 0o700 }).catch((error: Error) =>
        log.error(`[FILES] Could not create a project's folder: ${error.message}`),
      );
      return folder;
    },

    async 'get-project-file-list'(email, projectId) {
      const folder = folders.projectFolder(email, projectId);
      const files = await listAndAccept(folder, folders.output);
      return files.map((file) => {
        const taskId = /^task_([^/]+)\//.exec(file.relativePath)?.[1];
        return { ...file, project_id: projectId, ...(taskId && { task_id: taskId }) };
      });
    },

    async 'get-zarno-log-file-list'(email, taskId) {
      return listAndAccept(join(folders.taskLog(email, taskId), 'zarno_logs'), folders.settings);
    },

    async 'delete-task-files'(email, taskId, projectId) {
      const dirPath = folders.taskFolder(email, taskId, projectId);
      const logPath = folders.taskLog(email, taskId);
      const removals = await Promise.allSettled([
        remove(dirPath, folders.output),
        remove(logPath, folders.settings),
      ]);
      const failure = removals.find((removal) => removal.status === 'rejected');
      if (failure) log.error(`Delete task files failed: ${failure.reason}`);
      const wasRemoved = removals.some(({ status, ...rest }) => 'value' in rest && rest.value);
      return { success: !failure && wasRemoved, path: { dirPath, logPath } };
    },
  };
}

/** Makes those folders in `output` again that the user has tidied away. */
export async function provideFolders(paths: unknown, output: string): Promise<void> {
  const place = await realPlace(output);
  for (const path of Array.isArray(paths) ? paths : []) {
    const isOwn = typeof path === 'string' && isAbsolute(path) && isInside(place, normalize(path));
    // If this fails, the folder counts as missing.
    if (isOwn) await mkdir(path, { recursive: true, mode: 0o700 }).catch(() => {});
  }
}

/**
 * Returns the real path of one of the application's folders, or null when it doesn't exist. The
 * user may have replaced `above` with a link to another place; any link below it could lead a
 * listing or deletion astray.
 */
async function findOwnFolder(folder: string, above: string): Promise<string | null> {
  try {
    let place = await realpath(above);
    for (const name of relative(above, folder).split(sep)) {
      place = join(place, name);
      if (!(await lstat(place)).isDirectory()) return null;
    }
    // The name on disk may be capitalised differently.
    return await realpath(place);
  } catch {
    return null;
  }
}
