import { stripVTControlCharacters } from 'node:util';
import { decodeText } from '#api/decode-text.ts';
import { say } from '../../../../texts/index.ts';

export const LONGEST_OUTPUT = 30_000;
/** The agent can read this much in a file. */
const SAVED_OUTPUT = 10_000_000;

/** Shows both ends of a text: the start tells what it is, and the end how it went. */
export class LongText {
  private start = '';
  private end = '';
  private left = 0;
  private readonly parts: string[] = [];
  private room = SAVED_OUTPUT;
  /** How much of each end is shown. */
  private readonly shown;

  constructor(longest: number) {
    this.shown = Math.ceil(longest / 2);
  }

  /** Null if nothing is left out. */
  get long(): string | null {
    if (this.left === 0) return null;
    const rest = this.room > 0 ? '' : `\n${say('… The rest of the output is not shown.')}`;
    return this.parts.join('') + rest;
  }

  add(text: string): void {
    if (this.room > 0) this.parts.push(text.slice(0, this.room));
    this.room -= text.length;
    const room = this.shown - this.start.length;
    this.start += text.slice(0, room);
    const end = this.end + text.slice(room);
    this.end = end.slice(-this.shown);
    this.left += end.length - this.end.length;
  }

  toString(): string {
    const gap = this.left > 0 ? `\n\n… ${this.left} characters left out …\n\n` : '';
    return this.start + gap + this.end;
  }
}

/** A character at the end whose last bytes are still missing. */
const CUT_CHARACTER = /([\xC2-\xF4]|[\xE0-\xF4][\x80-\xBF]|[\xF0-\xF4][\x80-\xBF]{2})$/;

/** Reads a text in pieces, each as `decodeText` does. Some programs on Windows don't print UTF-8. */
export function createDecoder(): (piece: Buffer) => string {
  let rest = Buffer.alloc(0);
  return (piece) => {
    const bytes = Buffer.concat([rest, piece]);
    const [cut = ''] = CUT_CHARACTER.exec(bytes.toString('latin1', bytes.length - 3)) ?? [];
    const end = bytes.length - cut.length;
    rest = bytes.subarray(end);
    return decodeText(bytes.subarray(0, end), { ignoreBOM: true });
  };
}

/** The beginning of a code at the end, such as one for a colour. */
// biome-ignore lint/suspicious/noControlCharactersInRegex: they begin and end the codes.
const CUT_CODE = /\u001b(?:\[[\d;?]{0,50}|\][^\u0007\u001b]{0,2000})?$/;

/** Reads a text in pieces, and leaves out codes for terminals: in reports of tests, they are half of it. */
export function createCodeFilter(): (piece: string) => string {
  let rest = '';
  return (piece) => {
    const text = rest + piece;
    [rest = ''] = CUT_CODE.exec(text) ?? [];
    return stripVTControlCharacters(text.slice(0, text.length - rest.length));
  };
}
