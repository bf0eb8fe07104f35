import { parentPort } from 'node:worker_threads';
import { readFolderAtOnce } from '../read-folders.ts';
import { packContents } from './packed-contents.ts';

/** Runs in a worker, where it may wait for the disk. */
parentPort?.on('message', (places: string[]) => {
  const packed = packContents(places.map(readFolderAtOnce));
  parentPort?.postMessage(packed, [packed.stats.buffer]);
});
