import { makesSense, windowsEncoding } from './windows-encodings.ts';

/**
 * Decodes a text in UTF-8, or in one of the encodings that programs on Windows use. Leaves out a
 * character that was cut in two at the end.
 */
export function decodeText(bytes: Uint8Array, options?: TextDecoderOptions): string {
  return recognizeText(bytes, options).text;
}

export interface RecognizedText {
  text: string;
  encoding: string;
  /** Whether some bytes mean nothing in this encoding. The text has \uFFFD in their place. */
  isDamaged: boolean;
}

/**
 * Like `decodeText`, but also tells the name of the encoding. Older texts are usually in that of the system's
 * language.
 */
export function recognizeText(
  bytes: Uint8Array,
  options: TextDecoderOptions = {},
  locale?: string,
): RecognizedText {
  const decode = (encoding: string) => {
    const text = new TextDecoder(encoding, options).decode(bytes, { stream: true });
    // The text may also have the character itself.
    const isDamaged = text.includes('\uFFFD') && !isValid(bytes, encoding);
    return { text, encoding, isDamaged };
  };
  const utf16 = findUtf16(bytes);
  if (utf16) return decode(utf16);
  const plain = decode('utf-8');
  if (!plain.isDamaged || isMostlyWhole(plain.text)) return plain;
  const usual = decode(windowsEncoding(locale));
  return makesSense(usual.text) ? usual : decode('windows-1252');
}

function isValid(bytes: Uint8Array, encoding: string): boolean {
  try {
    new TextDecoder(encoding, { fatal: true }).decode(bytes, { stream: true });
    return true;
  } catch {
    return false;
  }
}

/** Some characters of another encoding are also whole ones in UTF-8, by chance. */
function isMostlyWhole(text: string): boolean {
  const broken = text.match(/\uFFFD/g)?.length ?? 0;
  const special = text.match(/[^\0-\x7F]/gu)?.length ?? 0;
  return special - broken > broken;
}

/** Texts in UTF-16 begin with a mark that says which byte of a character comes first. */
export function findUtf16([first, second]: Uint8Array): 'utf-16le' | 'utf-16be' | null {
  if (first === 0xff && second === 0xfe) return 'utf-16le';
  return first === 0xfe && second === 0xff ? 'utf-16be' : null;
}
