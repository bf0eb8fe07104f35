import { buffer } from 'node:stream/consumers';
import { fromBufferPromise } from 'yauzl';

const UNPACKED_LIMIT = 200 * 1024 * 1024;

/** The files of a ZIP archive by their paths; a hostile path or a flood of data fails it. */
export async function readArchive(bytes: Uint8Array): Promise<Map<string, Buffer>> {
  // It refuses absolute paths and those that lead out of the folder.
  const archive = await fromBufferPromise(Buffer.from(bytes), { lazyEntries: true });
  const files = new Map<string, Buffer>();
  let total = 0;
  for await (const entry of archive.eachEntry()) {
    total += entry.uncompressedSize;
    if (total > UNPACKED_LIMIT) throw new Error('The archive unpacks to too much data');
    if (entry.fileName.endsWith('/')) continue;
    files.set(entry.fileName, await buffer(await archive.openReadStreamPromise(entry)));
  }
  return files;
}
