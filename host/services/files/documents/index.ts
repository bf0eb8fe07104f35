import { readInWorker } from '#documents/in-worker.ts';
import { systemLocale } from '#host/platform/index.ts';

/** Converts an office document to HTML in a worker that runs the bundle of `worker.ts`. */
export function convertInWorker(script: URL, type: string, content: Buffer): Promise<string> {
  return readInWorker(script, { type, content, locale: systemLocale() });
}
