/**
 * Decodes a text in UTF-8, or in one of the encodings that programs on Windows use. Leaves out a
 * character that was cut in two at the end.
 */
export function decodeText(bytes: Uint8Array, options?: TextDecoderOptions): string {
  return recognizeText(bytes, options).text;
}

/** Like `decodeText`, but also tells the name of the encoding. */
export function recognizeText(
  bytes: Uint8Array,
  options: TextDecoderOptions = {},
): { text: string; encoding: string } {
  const decode = (encoding: string) => ({
    text: new TextDecoder(encoding, options).decode(bytes, { stream: true }),
    encoding,
  });
  const utf16 = findUtf16(bytes);
  if (utf16) return decode(utf16);
  const plain = decode('utf-8');
  // Where only a few characters are damaged, others are whole.
  const isOther = plain.text.includes('\uFFFD') && !/[^\0-\x7F\uFFFD]/.test(plain.text);
  return isOther ? decode('windows-1252') : plain;
}

/** Texts in UTF-16 begin with a mark that says which byte of a character comes first. */
export function findUtf16([first, second]: Uint8Array): 'utf-16le' | 'utf-16be' | null {
  if (first === 0xff && second === 0xfe) return 'utf-16le';
  return first === 0xfe && second === 0xff ? 'utf-16be' : null;
}
