import { plainLines, UNLESS_MEANT } from './careless-text.ts';

/** As `read_file` shows lines. */
const NUMBERED = /^ *(\d+)\t/;
const MARKDOWN = /\.(mdc?|markdown|mdx|mkd|[qr]md)$/i;
const FENCE = /^\s*```/;
/** A text in quotation marks, or a break that stands for itself, as in "put \n between them". */
const QUOTED =
  /(?<!\\)"(?:\\.|[^"\\])*"|(?<![\w\\])'(?:\\.|[^'\\])*'(?!\w)|`[^`]*`|(?<=\s)(?:\\r)?\\n(?=[\s.,;:])/g;
/**
 * Not within a pattern such as `/\r?\n/`, and not where it may begin a name in a path or a command in a
 * formula, as in "docs\notes", "%APPDATA%\npm" and "\nu".
 */
const WRITTEN_BREAK = /(?<![\\/[(|^?'])\\n(?![/\])|*+?{$aeiou]|pm\b)/;
/** Where these stand, that may belong to a path or a formula, too. */
const OTHER_BACKSLASHES = /(?<!\\)\\(?![nrt"'\\])|\b[a-z]:\\\w\w/i;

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
  // The numbers may be the file's own, and only what separates them is new.
  const hadNone = old.length > 0 && !old.some((line) => /^\s*\d/.test(line));
  if (hadNone && lines.length > 0 && areNumbered(lines)) {
    refuse('has line numbers like those that read_file shows. Leave them out.');
  }
}

function hasWrittenBreaks(text: string): boolean {
  if (text.trim().includes('\n')) return false;
  const plain = text.replace(QUOTED, '');
  return WRITTEN_BREAK.test(plain) && !OTHER_BACKSLASHES.test(plain);
}

function isFenced(lines: string[]): boolean {
  const full = lines.filter((line) => line.trim());
  const places = full.flatMap((line, at) => (FENCE.test(line) ? at : []));
  // Some models forget the first or the last fence.
  return places.length > 0 && places.every((at) => at === 0 || at === full.length - 1);
}

function areNumbered(lines: string[]): boolean {
  return lines.every((line, index) => Number(NUMBERED.exec(line)?.[1]) === index + 1);
}
