import { findUtf16, type RecognizedText, recognizeText } from '#api/decode-text.ts';

/** Some programs need it at the beginning of a text to know its encoding. */
export const BYTE_ORDER_MARK = '\uFEFF';

/** Models write plain line ends, whatever the file uses. */
export function withLineEndsOf(before: string, text: string): string {
  return usesWindowsLineEnds(before)
    ? text.replace(/\r?\n/g, '\r\n')
    : text.replaceAll('\r\n', '\n');
}

/** Returns a text in the form of the one that it replaces, and names what was kept of that form. */
export function inFormOf(before: string, text: string): { text: string; kept: string[] } {
  const withEnds = withLineEndsOf(before, text);
  const isMarked = before.startsWith(BYTE_ORDER_MARK) && !text.startsWith(BYTE_ORDER_MARK);
  const kept = [
    ...(isMarked ? ['byte order mark'] : []),
    ...(withEnds === text ? [] : [usesWindowsLineEnds(before) ? 'Windows line ends' : 'line ends']),
  ];
  return { text: isMarked ? BYTE_ORDER_MARK + withEnds : withEnds, kept };
}

/** In a few texts, programs have mixed both kinds. */
function usesWindowsLineEnds(text: string): boolean {
  const count = (end: string) => text.split(end).length - 1;
  return count('\r\n') * 2 > count('\n');
}

/** Returns null if the file isn't text. */
export function decode(bytes: Buffer): RecognizedText | null {
  // Only texts in UTF-16 have zeros, and a mark before them.
  if (!findUtf16(bytes) && bytes.includes(0)) return null;
  const found = recognizeText(bytes, { ignoreBOM: true });
  return found.text.includes('\0') ? null : found;
}

/** Scripts that the agent writes for the file have to know it. */
export function describeEncoding({ text, encoding }: { text: string; encoding: string }): string {
  const name = encoding === 'utf-8' ? '' : `The file's encoding is ${encoding}.\n`;
  const isMarked = text.startsWith(BYTE_ORDER_MARK);
  return (
    name + (isMarked ? 'The file begins with a byte order mark, which scripts must skip.\n' : '')
  );
}
