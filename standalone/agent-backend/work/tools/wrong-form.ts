import { plainLines, UNLESS_MEANT } from './careless-text.ts';

/** As `read_file` shows lines. */
const NUMBERED = /^ *(\d+)\t/;
const MARKDOWN = /\.(mdc?|markdown|mdx|mkd|[qr]md)$/i;
const FENCE = /^\s*```/;
const QUOTED = /"[^"]*"|(?<!\w)'[^']*'(?!\w)|`[^`]*`/g;
/** Not within a pattern such as `/\r?\n/`. */
const WRITTEN_BREAK = /(?<![\\/[(|^?])\\n(?![/\])|*+?{$])/g;
/** Where these stand, a backslash and an "n" may belong to a path or a formula. */
const OTHER_BACKSLASHES =
  /(?<!\\)\\(?![nrt"'\\])|\b[a-z]:\\|\\n(u|abla|eq?|i|ot|ewline|ewpage|ewcommand|oindent|onumber|ode)(?![a-z])/i;

/** Throws if a file would get a text in the form in which models write or read it somewhere else. */
export function refuseWrongForm(before: string | null, text: string, name: string): void {
  const old = plainLines(before ?? '');
  const lines = plainLines(text);
  const refuse = (fault: string) => {
    throw new Error(`Your text for ${name} ${fault} ${UNLESS_MEANT}`);
  };
  if (hasWrittenBreaks(text)) {
    refuse('has \\n as two characters in place of line breaks. Write real ones.');
  }
  if (isFenced(lines) && !isFenced(old) && !MARKDOWN.test(name)) {
    refuse('stands in a code fence. Leave the fence out.');
  }
  const hadNone = old.length > 0 && !old.some((line) => NUMBERED.test(line));
  if (hadNone && areNumbered(lines)) {
    refuse('has line numbers like those that read_file shows. Leave them out.');
  }
}

function hasWrittenBreaks(text: string): boolean {
  if (text.trim().includes('\n')) return false;
  const plain = text.replaceAll('\\"', '"').replace(QUOTED, '');
  const breaks = plain.match(WRITTEN_BREAK)?.length ?? 0;
  if (breaks === 0 || OTHER_BACKSLASHES.test(plain)) return false;
  // A single one may stand in a path, as in "docs\notes".
  return breaks > 1 || /\\n(?![a-z])/.test(plain);
}

function isFenced(lines: string[]): boolean {
  const full = lines.filter((line) => line.trim());
  const places = full.flatMap((line, at) => (FENCE.test(line) ? at : []));
  // Some models forget one of the two.
  return places.length > 0 && places.every((at) => at === 0 || at === full.length - 1);
}

function areNumbered(lines: string[]): boolean {
  const numbers = lines.map((line) => Number(NUMBERED.exec(line)?.[1]));
  const [first = Number.NaN] = numbers;
  return numbers.length > 0 && numbers.every((number, index) => number === first + index);
}
