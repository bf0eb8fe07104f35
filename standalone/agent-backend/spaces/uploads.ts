import { randomUUID } from 'node:crypto';
import { realpath, rm, rmdir, stat } from 'node:fs/promises';
import { basename, dirname, join } from 'node:path';
import type { AccountId } from '#api/user.ts';
import { accountFolderName } from '#disk/folder-names.ts';
import { isInside } from '#disk/inside.ts';
import { writeWholeFile } from '#disk/whole-file.ts';

/**
 * Copies of attached files, by account. A page without the desktop window uploads every file; the
 * desktop window itself saves those here that the user pastes.
 */
export class Uploads {
  constructor(private readonly folder: string) {}

  /** Returns the path of the stored file. */
  async store(file: File, account: AccountId): Promise<string> {
    const folder = join(this.folderOf(account), randomUUID());
    const path = join(folder, basename(file.name.replaceAll('\\', '/')) || 'file');
    try {
      await writeWholeFile(path, new Uint8Array(await file.arrayBuffer()));
      return path;
    } catch (error) {
      // The disk may be full.
      await rm(folder, { recursive: true, force: true });
      throw error;
    }
  }

  /** The user's own files, which the desktop window attaches where they are, stay. */
  async remove(paths: string[], folder = this.folder): Promise<void> {
    const place = await realpath(folder).catch(() => null);
    if (place === null) return;
    for (const path of paths) {
      const file = await realpath(path).catch(() => null);
      if (file === null || !isInside(place, file) || !(await stat(file)).isFile()) continue;
      await rm(file, { force: true });
      // Uploaded files have a folder of their own. Any other isn't empty, or is created again.
      await rmdir(dirname(file)).catch(() => {});
    }
  }

  folderOf(account: AccountId): string {
    return join(this.folder, accountFolderName(account));
  }
}
