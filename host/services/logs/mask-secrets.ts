const NAMES =
  'token|secret|password|passwd|api[_-]?key|access[_-]?key|private[_-]?key|capability|authorization';

/** Programs that agents run write to the log too, and may print what they were given. */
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
  // Keys that show by their form what they are.
  [/\bsk-[\w-]{16,}/g, '***'],
  [/\beyJ[\w-]{8,500}\.[\w-]+\.[\w-]*/g, '***'],
];

/** One line of a log as others may read it. */
export function maskSecrets(line: string): string {
  return SECRETS.reduce((text, [pattern, masked]) => text.replace(pattern, masked), line);
}
