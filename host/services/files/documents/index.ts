import { readInWorker } from '#documents/in-worker.ts';
import { systemLocale } from '#host/platform/index.ts';
import { texts } from '#host/texts/index.ts';

/** Converts an office document to HTML in a worker that runs the bundle of `worker.ts`. */
export function convertInWorker(script: URL, type: string, content: Buffer): Promise<string> {
  const { picture, chart, diagram } = texts;
  return readInWorker(script, {
    type,
    content,
    locale: systemLocale(),
    drawings: { picture, chart, diagram },
  });
}
