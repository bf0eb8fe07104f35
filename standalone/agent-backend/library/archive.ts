import { buffer } from 'node:stream/consumers';
import { promisify } from 'node:util';
import { type Entry, fromBuffer, type Options, type ZipFile } from 'yauzl';

const UNPACKED_LIMIT = 200 * 1024 * 1024;
const open = promisify<Buffer, Options, ZipFile>(fromBuffer);

/** The files of a ZIP archive by their paths; a hostile path or a flood of data fails it. */
export async function readArchive(bytes: Uint8Array): Promise<Map<string, Buffer>> {
  // It refuses absolute paths and those that lead out of the folder.
  const archive = await open(Buffer.from(bytes), { lazyEntries: true });
  const files = new Map<string, Buffer>();
  let total = 0;
  return new Promise((resolve, reject) => {
    const read = promisify<Entry, NodeJS.ReadableStream>(archive.openReadStream.bind(archive));
    archive.on('error', reject);
    archive.on('end', () => resolve(files));
    archive.on('entry', (entry: Entry) => {
      total += entry.uncompressedSize;
      if (total > UNPACKED_LIMIT) return reject(new Error('The archive unpacks to too much data'));
      if (entry.fileName.endsWith('/')) return archive.readEntry();
      read(entry)
        .then((stream) => buffer(stream))
        .then((content) => {
          files.set(entry.fileName, content);
          archive.readEntry();
        })
        .catch(reject);
    });
    archive.readEntry();
  });
}
