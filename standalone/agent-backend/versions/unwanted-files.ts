import { dirname, join } from 'node:path';
import { isLink, statsOf } from '../read-folders.ts';
import { git, parts } from './git.ts';
import { askIgnored } from './ignored-files.ts';

/** Undoing a task depends on the answer. */
const PATIENCE_MS = 60_000;

/**
 * Returns which of these files must not get into the folder's repository, because Git doesn't take them from there,
 * either. `wasTaken` tells which of them it has taken before: a deleted folder may have had rules of its own. Rejects
 * if Git doesn't say what it ignores.
 */
export async function findUnwanted(
  folder: string,
  paths: string[],
  wasTaken: (path: string) => boolean,
): Promise<Set<string>> {
  const unwanted = new Set(await findUnwatched(folder));
  const topOf = topFinder(folder);
  /** By the repositories inside the folder, which can have rules of their own. */
  const nested = new Map<string, string[]>();
  const asked: string[] = [];
  for (const path of paths) {
    const top = await topOf(dirname(path));
    // Git refuses to look behind links.
    if (top === null || (top === '.' && !wasTaken(path))) {
      unwanted.add(path);
      continue;
    }
    asked.push(path);
    if (top === '.') continue;
    const inside = nested.get(top) ?? [];
    inside.push(path.slice(top.length + 1));
    nested.set(top, inside);
  }
  for (const path of await askIgnored(folder, asked, PATIENCE_MS)) unwanted.add(path);
  for (const [top, inside] of nested) {
    // It may be damaged.
    const ignored = await askIgnored(join(folder, top), inside, PATIENCE_MS).catch(() => inside);
    for (const path of ignored) unwanted.add(`${top}/${path}`);
  }
  return unwanted;
}

/** Returns the tracked files whose changes Git leaves alone, because the user has told it so. */
async function findUnwatched(folder: string): Promise<string[]> {
  const lines = parts(await git(folder, ['ls-files', '-v', '-z']));
  return lines.filter((line) => /^(S|[a-z]) /.test(line)).map((line) => line.slice('S '.length));
}

/** Returns a function that finds the innermost repository around a place in the folder. Null if a link leads there. */
function topFinder(folder: string): (place: string) => Promise<string | null> {
  const known = new Map<string, string | null>([['.', '.']]);
  return async function topOf(place): Promise<string | null> {
    const found = known.get(place);
    if (found !== undefined) return found;
    const above = await topOf(dirname(place));
    const stats = await statsOf(join(folder, place));
    const hasOwn = await statsOf(join(folder, place, '.git'));
    const top = stats && isLink(stats) ? null : above && hasOwn ? place : above;
    known.set(place, top);
    return top;
  };
}
