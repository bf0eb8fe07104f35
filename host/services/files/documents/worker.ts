import { parentPort, workerData } from 'node:worker_threads';
import { convertDocument } from './convert.ts';

/** Runs beside the host: a document may take long, or more memory than there is. */
const { type, content } = workerData as { type: string; content: Uint8Array };
const { buffer, byteOffset, byteLength } = content;
parentPort?.postMessage(await convertDocument(type, Buffer.from(buffer, byteOffset, byteLength)));
