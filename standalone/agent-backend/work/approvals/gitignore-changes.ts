import { basename, dirname } from 'node:path';
import { listFiles, NOT_THE_USERS } from '../../list-files.ts';

const MOST_FILES = 10_000;
/** In characters. Longer ones hardly name a file. */
const LONGEST_LINE = 200;

/** How a text file changes. */
export interface TextChange {
  /** Null if it is new. */
  before: string | null;
  text: string;
}

/**
 * Whether a change to a list of files that Git or Docker ignore only adds to it, and hides nothing that is there. It
 * doesn't count what installed packages bring.
 */
export async function ignoresOnlyOthers(path: string, change: TextChange): Promise<boolean> {
  if (!/^\.(git|docker)ignore$/.test(basename(path))) return false;
  const added = addedLines(change)?.filter((line) => line && !line.startsWith('#'));
  if (!added || added.some((line) => line.length > LONGEST_LINE)) return false;
  // Such lines show again what was hidden, or would take long to compare.
  if (added.some((line) => /^!|\\|(\*+[^*]+){4}/.test(line))) return false;
  const hidden = added.map(patternOf);
  const { files, isCut, unlisted } = await listFiles(dirname(path), {
    most: MOST_FILES,
    choose: (entries) =>
      entries.filter(({ name }) => name !== '.git' && !NOT_THE_USERS.has(name.toLowerCase())),
    describe: () => null,
  });
  if (isCut || unlisted.size > 0) return false;
  return [...files.keys()].every((file) => !hidden.some((pattern) => pattern.test(`/${file}`)));
}

/** Returns null if lines are missing, or in another order. */
function addedLines({ before, text }: TextChange): string[] | null {
  const earlier = linesOf(before ?? '');
  const added = linesOf(text).filter((line) => {
    if (line !== earlier[0]) return true;
    earlier.shift();
    return false;
  });
  return earlier.every((line) => !line) ? added : null;
}

function linesOf(text: string): string[] {
  return text.split('\n').map((line) => line.trimEnd());
}

/** The pattern finds all that a line hides, and some more: files of the same name in other folders. */
function patternOf(line: string): RegExp {
  const inside = line.replace(/^(\*\*)?\/|\/(\*\*?)?$/g, '');
  const source = inside
    .replace(/[.+^${}()|]/g, '\\$&')
    .replace(/\[[^\]]*\]|\?/g, '[^/]')
    .replace(/\*+/g, (stars) => (stars.length > 1 ? '.*' : '[^/]*'));
  return new RegExp(`/${source}(/|$)`, 'iu');
}
