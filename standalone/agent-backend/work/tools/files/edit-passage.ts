import { FORMS } from '#disk/spelled-as-there.ts';
import type { ToolInput } from '../definitions.ts';
import { withLineEndsOf } from './encoding-and-line-ends.ts';

/** A part of a text that a change leaves as it is. */
export interface KeptPart {
  /** Where it was in the old text. */
  start: number;
  end: number;
  /** How much further it is in the new one. */
  moved: number;
}

interface Edited {
  text: string;
  /** In how many places it has changed. */
  places: number;
  kept: KeptPart[];
}

/** Returns the text with the change that the agent wants. */
export function edited(
  before: string | null,
  { path, old_text, new_text, replace_all }: ToolInput<'edit_file'>,
): Edited {
  if (before === null) throw new Error(`There is no file ${path}.`);
  const asThere = (part: string) => withLineEndsOf(before, part);
  // They also write letters such as "ü" as one character, where texts from a Mac may have two.
  const spell =
    [asThere, ...FORMS.map((form) => (part: string) => asThere(part).normalize(form))].find((one) =>
      before.includes(one(old_text)),
    ) ?? asThere;
  const [passage, replacement] = [spell(old_text), spell(new_text)];
  if (passage === replacement) throw new Error('old_text and new_text are the same.');
  const parts = before.split(passage);
  const places = parts.length - 1;
  if (places === 0) throw new Error(explainMissing(passage, before, path));
  if (places > 1 && !replace_all) {
    throw new Error(
      `old_text is in ${path} ${places} times. Add the lines around it, or set replace_all.`,
    );
  }
  let start = 0;
  const kept = parts.map((part, index) => {
    const end = start + part.length;
    const one = { start, end, moved: index * (replacement.length - passage.length) };
    start = end + passage.length;
    return one;
  });
  return { text: parts.join(replacement), places, kept };
}

/** Longer lines tell a model nothing. */
const LONGEST_LINE = 300;

/** Tells a model why a text doesn't contain the passage that it wants to replace. */
function explainMissing(passage: string, text: string, path: string): string {
  const missing = `old_text isn't in ${path}`;
  const plain = passage.replace(/^ *\d+\t/gm, '');
  if (plain !== passage && text.includes(plain)) {
    return `${missing}, because it has line numbers. Leave them out.`;
  }
  const wanted = passage.split(/\r?\n/);
  const lines = text.split(/\r?\n/);
  const start = findSimilar(wanted, lines);
  if (start < 0) return `${missing}.`;
  const at = wanted.findIndex((_, index) => !fits(wanted, index, lines[start + index]));
  if (at < 0) return `${missing}, whose line breaks are of two kinds. Replace single lines.`;
  const line = lines[start + at];
  if (line === undefined) return `${missing}, which ends with line ${lines.length}.`;
  const place = `line ${start + at + 1}`;
  if (line.length > LONGEST_LINE) return `${missing}. Something like it is in ${place}.`;
  return `${missing}: ${place} is ${JSON.stringify(line)}, not ${JSON.stringify(wanted[at])}.`;
}

/** Returns where most lines of the passage follow each other, or -1. */
function findSimilar(wanted: string[], lines: string[]): number {
  const looseWanted = wanted.map(loosely);
  const looseLines = lines.map(loosely);
  let best = { start: -1, length: 0 };
  for (const start of looseLines.keys()) {
    let length = 0;
    let index = 0;
    while (index < wanted.length && fits(looseWanted, index, looseLines[start + index])) {
      length += looseWanted[index]?.length ?? 0;
      index += 1;
    }
    if (length > best.length) best = { start, length };
  }
  return best.start;
}

/** Leaves out what models get wrong: spaces, signs and capitals. */
function loosely(line: string): string {
  return line.toLowerCase().replace(/[^\p{L}\p{N}]/gu, '');
}

/** The passage may begin and end within a line. */
function fits(wanted: string[], index: number, line: string | undefined): boolean {
  if (line === undefined) return false;
  const part = wanted[index] ?? '';
  const isFirst = index === 0;
  const isLast = index === wanted.length - 1;
  if (isFirst && isLast) return line.includes(part);
  if (isFirst) return line.endsWith(part);
  return isLast ? line.startsWith(part) : line === part;
}
