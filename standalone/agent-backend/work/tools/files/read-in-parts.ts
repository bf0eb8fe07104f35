import { createReadStream } from 'node:fs';

const LINES_AT_ONCE = 2000;
const CHARACTERS_AT_ONCE = 60_000;
/** The line that says where to go on. */
const LONGEST_HINT = 200;

/** Stands for bytes that mean nothing in the text's encoding. */
const DAMAGED = '\uFFFD';

/** A text may have parts in different encodings. Returns nothing if all of it can be read. */
export function describeDamage(text: string, { before = 0 }: { before?: number }): string {
  const place = text.indexOf(DAMAGED);
  if (place < 0) return '';
  const line = before + text.slice(0, place).split('\n').length;
  return `Damaged letters are shown as ${DAMAGED}. The first is in line ${line}.\n`;
}

/** Returns enough of a large text for one answer. `before` is the number of lines before that. */
export async function readPart(
  path: string,
  { offset = 1, column = 1 },
  signal: AbortSignal,
): Promise<{ bytes: Buffer; before: number; isCut: boolean }> {
  const parts: Buffer[] = [];
  let before = 0;
  // No character takes more than four bytes.
  let room = 4 * (column + CHARACTERS_AT_ONCE);
  for await (const piece of createReadStream(path, { signal }) as AsyncIterable<Buffer>) {
    let start = 0;
    for (; before < offset - 1; before++) {
      const end = piece.indexOf(0x0a, start);
      if (end < 0) break;
      start = end + 1;
    }
    const isThere = before === offset - 1;
    // Past the end, what is left tells whether there is a last line without a line break.
    if (start > 0 || !isThere) parts.length = 0;
    parts.push(piece.subarray(start));
    if (isThere) room -= piece.length - start;
    if (room <= 0) break;
  }
  return { bytes: Buffer.concat(parts), before, isCut: room <= 0 };
}

interface Shown {
  /** What else the agent can do, if there is more. */
  advice: string;
  /** How long the answer may be. */
  longest: number;
  /** How many lines of the file come before the text. */
  before?: number;
  /** Whether the text goes on in the file. */
  isCut?: boolean;
}

/** Lines and columns count from 1. */
export interface Place {
  line: number;
  column: number;
}

export interface ShownPart {
  text: string;
  from: Place;
  /** Where to go on. */
  to: Place;
}

/** Returns as many lines as fit, with their numbers, and says where to go on. */
export function numbered(
  text: string,
  { offset = 1, column = 1, limit = LINES_AT_ONCE },
  { advice, longest, before = 0, isCut = false }: Shown,
): ShownPart {
  const from = { line: offset, column };
  const nothing = (reason: string) => ({ text: reason, from, to: from });
  if (!text && before === 0) return nothing('The file is empty.');
  const lines = linesOf(text);
  const first = offset - 1 - before;
  const count = before + lines.length;
  const start = lines[first];
  if (start === undefined) return nothing(`Past the end: there are ${countLines(count)}.`);
  if (column > 1 && column > start.length) {
    return nothing(`Past the end: line ${offset} has ${start.length} characters.`);
  }
  const shown: string[] = [];
  let room = Math.min(CHARACTERS_AT_ONCE, longest - LONGEST_HINT);
  for (const [index, whole] of lines.slice(first, first + limit).entries()) {
    const number = offset + index;
    const left = index === 0 ? whole.slice(column - 1) : whole;
    if (left.length > room) {
      if (index > 0) break;
      const end = column - 1 + room;
      const length = isCut ? '' : `${whole.length} characters in this line; `;
      const to = { line: number, column: end + 1 };
      const hint = `… ${length}go on at column ${to.column}${advice}.`;
      return { text: `${number}\t${left.slice(0, room)}\n${hint}`, from, to };
    }
    const line = `${number}\t${left}`;
    shown.push(line);
    room -= line.length + 1;
  }
  const next = offset + shown.length;
  if (next <= count) {
    const all = isCut ? '' : `${countLines(count)} in all; `;
    shown.push(`… ${all}go on at ${next}${advice}.`);
  }
  return { text: shown.join('\n'), from, to: { line: next, column: 1 } };
}

/** The last line break ends a line, and begins none. */
export function linesOf(text: string): string[] {
  return text ? text.replace(/\r?\n$/, '').split(/\r?\n/) : [];
}

function countLines(count: number): string {
  return count === 1 ? '1 line' : `${count} lines`;
}
