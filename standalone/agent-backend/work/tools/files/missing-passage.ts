/** Longer lines tell a model nothing. */
const LONGEST_LINE = 300;

/** Tells a model why a text doesn't contain the passage that it wants to replace. */
export function explainMissing(passage: string, text: string, path: string): string {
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
