import { fileURLToPath } from 'node:url';
import { type MessagePort, parentPort, workerData } from 'node:worker_threads';
import { provideCharacterMaps } from './pdf-pages.ts';
import { readDocument } from './read-document.ts';

/** As seen from the build of this program. */
const CHARACTER_MAPS = new URL('../../resources/cmaps', import.meta.url);

/** More would hold up the backend, which shows the agent a part of it. */
const LONGEST_TEXT = 20_000_000;

/** Runs in a worker, because a document may take long or use up the memory. */
async function main(port: MessagePort): Promise<void> {
  const { path, content, page } = workerData as {
    path: string;
    content: Uint8Array;
    page?: number;
  };
  const { buffer, byteOffset, byteLength } = content;
  provideCharacterMaps(fileURLToPath(CHARACTER_MAPS));
  const read = await readDocument(path, Buffer.from(buffer, byteOffset, byteLength), page);
  if (read && read.text.length > LONGEST_TEXT) throw new RangeError('The text is too long');
  port.postMessage(read);
}

if (parentPort) await main(parentPort);
