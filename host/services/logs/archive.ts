import { constants } from 'node:fs';
import { open } from 'node:fs/promises';
import { basename, join, relative } from 'node:path';
import { PassThrough, Readable } from 'node:stream';
import { ZipFile } from 'yazl';
import { listTree } from '#disk/list-tree.ts';

export interface ArchiveEntry {
  name: string;
  open(): Readable;
}

/**
 * Returns every file in a folder, with the folder's name as its prefix. Leaves out links, which may
 * lead anywhere.
 */
export async function entriesOf(folder: string): Promise<ArchiveEntry[]> {
  const found = await listTree(folder);
  return found
    .filter((entry) => entry.isFile())
    .map((entry) => {
      const path = join(entry.parentPath, entry.name);
      return {
        name: join(basename(folder), relative(folder, path)),
        open: () => Readable.from(readChunks(path)),
      };
    });
}

async function* readChunks(path: string) {
  // The file may have been replaced by a link since then. Windows doesn't have this flag.
  const file = await open(path, constants.O_RDONLY | (constants.O_NOFOLLOW ?? 0));
  yield* file.createReadStream();
}

export function zip(entries: ArchiveEntry[]): Readable {
  const archive = new ZipFile();
  const output = new PassThrough();
  let current: Readable | null = null;
  archive.on('error', (error: Error) => output.destroy(error));
  output.on('close', () => current?.destroy());
  for (const { name, open } of entries) {
    archive.addReadStreamLazy(name, (give) => {
      current = open().on('error', (error) => archive.emit('error', error));
      give(null, current);
    });
  }
  archive.end();
  return archive.outputStream.pipe(output);
}
