import { type MessagePort, parentPort, workerData } from 'node:worker_threads';
import { convertDocument } from './convert.ts';

/** Runs in a worker, because a document may take long or use up the memory. */
async function main(port: MessagePort): Promise<void> {
  const { type, content, locale } = workerData as {
    type: string;
    content: Uint8Array;
    locale: string;
  };
  const { buffer, byteOffset, byteLength } = content;
  port.postMessage(
    await convertDocument(type, Buffer.from(buffer, byteOffset, byteLength), locale),
  );
}

if (parentPort) await main(parentPort);
