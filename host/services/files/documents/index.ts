import { once } from 'node:events';
import { Worker } from 'node:worker_threads';
import { systemLocale } from '#host/platform/index.ts';

const MAXIMUM_HEAP_MEGABYTES = 1024;
const PATIENCE_MS = 60_000;

/**
 * Converts an office document to HTML in a worker that runs the bundle of `worker.ts`. Fails when
 * the document is damaged, or takes more time or memory than a preview is worth.
 */
export async function convertInWorker(script: URL, type: string, content: Buffer): Promise<string> {
  const worker = new Worker(script, {
    workerData: { type, content, locale: systemLocale() },
    resourceLimits: { maxOldGenerationSizeMb: MAXIMUM_HEAP_MEGABYTES },
  });
  try {
    const signal = AbortSignal.timeout(PATIENCE_MS);
    const ended = once(worker, 'exit', { signal }).then(() => {
      throw new Error('The conversion ended without a result');
    });
    const [html] = await Promise.race([once(worker, 'message', { signal }), ended]);
    return html;
  } finally {
    await worker.terminate();
  }
}
