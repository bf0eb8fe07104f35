import { type MessagePort, parentPort, workerData } from 'node:worker_threads';
import type { DRAWINGS } from '#documents/drawings.ts';
import { convertDocument } from './convert.ts';

/** Runs in a worker, because a document may take long or use up the memory. */
async function main(port: MessagePort): Promise<void> {
  const { type, content, locale, drawings } = workerData as {
    type: string;
    content: Uint8Array;
    locale: string;
    drawings: typeof DRAWINGS;
  };
  const { buffer, byteOffset, byteLength } = content;
  port.postMessage(
    await convertDocument(type, Buffer.from(buffer, byteOffset, byteLength), locale, drawings),
  );
}

if (parentPort) await main(parentPort);
