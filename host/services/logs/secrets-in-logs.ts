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
  // Parameters of commands.
  [new RegExp(`(--[\\w-]{0,40}(?:${NAMES})\\s+)(?:"[^"]*"|'[^']*'|[^\\s"']+)`, 'gi'), '$1***'],
  [/(\s(?:-u|--user)\s+["']?[^\s:"']{1,200}:)(?!\/\/)[^\s"']+/g, '$1***'],
  // Keys that can be recognised by their format.
  [/(-----BEGIN [A-Z ]{0,30}PRIVATE KEY-----)[^-]+/g, '$1***'],
  [/\b(?:sk-|gh[a-z]_|github_pat_|xox[a-z]-)[\w-]{16,}/g, '***'],
  [/\beyJ[\w-]{8,500}\.[\w-]+\.[\w-]*/g, '***'],
];

export function maskSecrets(logged: string): string {
  return SECRETS.reduce((text, [pattern, masked]) => text.replace(pattern, masked), logged);
}

const SECRET_NAME = new RegExp(`(?:${NAMES}|cookie)$`, 'i');

/** Masks a line of JSON text by text: between its escape characters, secrets could be overlooked. */
export function maskJson(line: string): string {
  const mask = (name: string, value: unknown) => {
    if (typeof value !== 'string') return value;
    return SECRET_NAME.test(name) ? '***' : maskSecrets(value);
  };
  try {
    return JSON.stringify(JSON.parse(line, mask));
  } catch {
    // The program may have ended while it was writing.
    return maskSecrets(line);
  }
}

/** Reads one file after the other, and masks each line. */
export function readMasked(files: string[], mask = maskSecrets): Readable {
  async function* lines() {
    for (const path of files) {
      const file = await open(path);
      try {
        for await (const line of file.readLines()) yield `${mask(line)}\n`;
      } finally {
        await file.close();
      }
    }
  }
  return Readable.from(lines());
}
