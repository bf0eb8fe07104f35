import { randomUUID } from 'node:crypto';
import { mkdir, rm, writeFile } from 'node:fs/promises';
import { basename, dirname, join, resolve } from 'node:path';

/** Files that the user attached in a page without the desktop window, each in its own folder. */
export class Uploads {
  constructor(private readonly folder: string) {}

  /** Returns the path of the stored file. */
  async store(file: File): Promise<string> {
    const folder = join(this.folder, randomUUID());
    const path = join(folder, basename(file.name.replaceAll('\\', '/')) || 'file');
    await mkdir(folder, { recursive: true, mode: 0o700 });
    await writeFile(path, new Uint8Array(await file.arrayBuffer()));
    return path;
  }

  /** The user's own files, which the desktop window attaches where they are, stay. */
  async remove(paths: string[]): Promise<void> {
    for (const path of paths) {
      const folder = dirname(resolve(path));
      if (dirname(folder) === this.folder) await rm(folder, { recursive: true, force: true });
    }
  }
}
