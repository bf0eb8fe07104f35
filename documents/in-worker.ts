import { once } from 'node:events';
import { Worker } from 'node:worker_threads';

const MAXIMUM_HEAP_MEGABYTES = 1024;
/**
 * In bytes, of the whole program. The limit above doesn't count what a document unpacks to, which can be a
 * million times its size.
 */
const MOST_GROWTH = 2 * 1024 ** 3;
const PATIENCE_MS = 60_000;
const CHECK_INTERVAL_MS = 100;

/**
 * Runs the script in a worker that gets `given`, and returns its answer. Fails when the document is
 * damaged, or takes more time or memory than it is worth.
 */
export async function readInWorker<Answer>(
  script: URL,
  given: object,
  stopped = new AbortController().signal,
): Promise<Answer> {
  const worker = new Worker(script, {
    workerData: given,
    resourceLimits: { maxOldGenerationSizeMb: MAXIMUM_HEAP_MEGABYTES },
  });
  const limit = new AbortController();
  const startedAt = performance.now();
  const memoryBefore = process.memoryUsage.rss();
  const watch = setInterval(() => {
    const isLate = performance.now() - startedAt > PATIENCE_MS;
    if (isLate || process.memoryUsage.rss() - memoryBefore > MOST_GROWTH) limit.abort();
  }, CHECK_INTERVAL_MS);
  try {
    const signal = AbortSignal.any([limit.signal, stopped]);
    const ended = once(worker, 'exit', { signal }).then(() => {
      throw new Error('The conversion ended without a result');
    });
    const [answer] = await Promise.race([once(worker, 'message', { signal }), ended]);
    return answer;
  } finally {
    clearInterval(watch);
    await worker.terminate();
  }
}
