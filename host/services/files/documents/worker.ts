import { parentPort, workerData } from 'node:worker_threads';
import { convertDocument } from './convert.ts';

/** Runs in a worker, because a document may take long or use up the memory. */
const { type, content } = workerData as { type: string; content: Uint8Array };
const { buffer, byteOffset, byteLength } = content;
const { locale } = new Intl.NumberFormat().resolvedOptions();
parentPort?.postMessage(
  await convertDocument(type, Buffer.from(buffer, byteOffset, byteLength), locale),
);
