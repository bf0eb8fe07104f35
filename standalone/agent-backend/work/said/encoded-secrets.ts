import querystring from 'node:querystring';
import { lettersOf } from '../../../secrets/secrets-in-messages.ts';

/** As in addresses, shells and JSON. */
const CODED_SIGNS = /(?:(?:%|\\x|\\u00)[\da-f]{2})+/gi;

/** How a secret may stand in what agents write. */
export interface SecretForms {
  /** Without the signs that may be between them. */
  letters: string[];
  base64: string[];
}

export function formsOf(secret: string): SecretForms {
  const bytes = Buffer.from(secret);
  return { letters: [lettersOf(secret), bytes.toString('hex')], base64: base64Of(bytes) };
}

/** Returns a function that says whether the text has a secret in any of its forms. */
export function searchFor(text: string): (secret: SecretForms) => boolean {
  const decoded = text.replace(CODED_SIGNS, (codes) =>
    querystring.unescape(codes.replace(/\\x|\\u00/gi, '%')),
  );
  const all = `${lettersOf(text)} ${lettersOf(decoded)}`;
  return ({ letters, base64 }) =>
    letters.some((form) => all.includes(form)) || base64.some((form) => text.includes(form));
}

/** Returns what the codes of all texts with these bytes have in common. That depends on where in a text they begin. */
function base64Of(bytes: Buffer): string[] {
  const codes = [0, 1, 2].flatMap((before) => {
    const text = Buffer.concat([Buffer.alloc(before), bytes]);
    const [start, end] = [Math.ceil((before * 4) / 3), Math.floor((text.length * 4) / 3)];
    return [text.toString('base64'), text.toString('base64url')].map((code) =>
      code.slice(start, end),
    );
  });
  return [...new Set(codes)];
}
