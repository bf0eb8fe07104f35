/**
 * Decodes a text in UTF-8, or in one of the encodings that programs on Windows use. Leaves out a
 * character that was cut in two at the end.
 */
export function decodeText(bytes: Uint8Array, options: TextDecoderOptions = {}): string {
  const decode = (encoding: string) =>
    new TextDecoder(encoding, options).decode(bytes, { stream: true });
  if (bytes[0] === 0xff && bytes[1] === 0xfe) return decode('utf-16le');
  const text = decode('utf-8');
  // Where only a few characters are damaged, others are whole.
  const isOther = text.includes('\uFFFD') && !/[^\0-\x7F\uFFFD]/.test(text);
  return isOther ? decode('windows-1252') : text;
}
