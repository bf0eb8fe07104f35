import { open } from 'node:fs/promises';
import { Readable } from 'node:stream';

const NAMES =
  'token|secret|password|passwd|api[_-]?key|access[_-]?key|private[_-]?key|capability|authorization';

/** Programs run by agents write to the log too, and may print secrets that they were given. */
const SECRETS: [pattern: RegExp, masked: string][] = [
  // A user and password in an address.
  [/:\/\/[^\s/?#]{1,500}@/g, '://***@'],
  [/([?&](?:code|state)=)[^&\s"']+/gi, '$1***'],
  [/\b(bearer)\s+[\w.~+/=-]+/gi, '$1 ***'],
  [/(\bcookie["']?\s*:).*/gi, '$1 ***'],
  [
    new RegExp(
      `((?:${NAMES})\\\\?["']?\\s*[:=]\\s*)(?:\\\\?"[^"]*"|'[^']*'|(?:basic\\s+)?[^\\s,;&"'}]+)`,
      'gi',
    ),
    '$1***',
  ],
  // Keys that can be recognised by their format.
  [/\bsk-[\w-]{16,}/g, '***'],
  [/\beyJ[\w-]{8,500}\.[\w-]+\.[\w-]*/g, '***'],
];

/** Masks the secrets in one line of a log. */
export function maskSecrets(line: string): string {
  return SECRETS.reduce((text, [pattern, masked]) => text.replace(pattern, masked), line);
}

/** Reads one file after the other. */
export function readMasked(files: string[]): Readable {
  async function* lines() {
    for (const path of files) {
      const file = await open(path);
      try {
        for await (const line of file.readLines()) yield `${maskSecrets(line)}\n`;
      } finally {
        await file.close();
      }
    }
  }
  return Readable.from(lines());
}
