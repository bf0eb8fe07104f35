import { once } from 'node:events';
import { Worker } from 'node:worker_threads';

const MAXIMUM_HEAP_MEGABYTES = 1024;
const PATIENCE_MS = 60_000;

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
  try {
    const signal = AbortSignal.any([AbortSignal.timeout(PATIENCE_MS), stopped]);
    const ended = once(worker, 'exit', { signal }).then(() => {
      throw new Error('The conversion ended without a result');
    });
    const [answer] = await Promise.race([once(worker, 'message', { signal }), ended]);
    return answer;
  } finally {
    await worker.terminate();
  }
}
