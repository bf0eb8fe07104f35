/*
 * Hands documents to a worker and limits how many are read at once. Other files give null straight
 * away, without waiting for a turn or starting a worker.
 */
import { readInWorker } from '#documents/in-worker.ts';
import { Turns } from '../../../turns.ts';
import type { DocumentContent } from './read-document.ts';

/** See `readDocument`, which does it. */
export type ReadDocument = (
  path: string,
  content: Buffer,
  page: number | undefined,
  signal: AbortSignal,
) => Promise<DocumentContent | null>;

const DOCUMENTS = /\.(pdf|eml|(doc|ppt|xls)[xm])$/i;
/** Each document may take a lot of memory. */
const MOST_AT_ONCE = 2;

/** Reads documents in workers that run the bundle of `document-worker.ts`. */
export function createDocumentReader(script: URL): ReadDocument {
  const turns = new Turns(MOST_AT_ONCE);
  return async (path, content, page, signal) => {
    if (!DOCUMENTS.test(path)) return null;
    return turns.run('document', async () => {
      // The caller may have given up while this waited for its turn.
      signal.throwIfAborted();
      try {
        return await readInWorker<DocumentContent>(script, { path, content, page }, signal);
      } catch (error) {
        // Comes before `isLimit`, which would otherwise report the caller's own abort as a
        // document that takes too long.
        signal.throwIfAborted();
        throw isLimit(error)
          ? new Error('Reading this document takes too much time or memory. Use a command.')
          : error;
      }
    });
  };
}

function isLimit(error: unknown): boolean {
  const { name, code } = error as NodeJS.ErrnoException;
  // `document-worker.ts` throws the RangeError for a text above its limit.
  return name === 'AbortError' || name === 'RangeError' || code === 'ERR_WORKER_OUT_OF_MEMORY';
}
