import { readdir } from 'node:fs/promises';
import { homedir } from 'node:os';
import { basename, dirname, relative, sep } from 'node:path';
import { pathToFileURL } from 'node:url';
import { isInside, realPlace } from '#disk/inside.ts';
import type { UserWords } from '../said/user-words.ts';
import { belongsToPrograms } from './files-programs-obey.ts';

/** What can follow a path in a sentence. Some languages go on without a space. */
const AFTER =
  /[\\/]?(?:$|[^\p{L}\p{M}\d_.~\\/-]|\.+(?:$|[^\p{L}\p{M}\d_.~\\/-])|(?<=[a-z\d][\\/]?)[\p{sc=Han}\p{sc=Hiragana}\p{sc=Katakana}\p{sc=Hangul}])/iuy;
const BEFORE = /[\w.~$%\\/-]$/;

/** Whether the user has named a file by its path, or a folder in which it lies. */
export function isNamedBy(
  { messages }: Pick<UserWords, 'messages'>,
  path: string,
): Promise<boolean> {
  return isNamedIn(
    messages.map(({ text }) => text),
    path,
  );
}

/**
 * Whether one of the texts names a file by its path, or a folder in which it really lies. That doesn't hold for hidden
 * files and those of programs. The home folder and those above it contain too much to be meant.
 */
export async function isNamedIn(texts: string[], path: string): Promise<boolean> {
  const [home, place] = (await Promise.all([homedir(), path].map(realPlace))) as [string, string];
  if (belongsToPrograms(place, home)) return false;
  for (let named = path; dirname(named) !== named; named = dirname(named)) {
    const real = await realPlace(named);
    if (isInside(real, home) || isInside(named, homedir())) return false;
    const found = await Promise.all(texts.map((text) => names(text.normalize(), named)));
    if (found.some(Boolean)) return isInside(real, place);
  }
  return false;
}

async function names(text: string, path: string): Promise<boolean> {
  for (const form of formsOf(path).map((one) => one.normalize())) {
    for (let start = text.indexOf(form); start >= 0; start = text.indexOf(form, start + 1)) {
      const end = start + form.length;
      if (BEFORE.test(text.slice(0, start).slice(-1)) || !endsAt(text, end)) continue;
      const name = basename(path).normalize();
      const others = await readdir(dirname(path)).catch(() => []);
      const rest = text.slice(end - name.length);
      // The user may mean "Tea list.txt", and not "Tea".
      const isLonger = (other: string) => other.length > name.length && rest.startsWith(other);
      if (!others.some((other) => isLonger(other.normalize()))) return true;
    }
  }
  return false;
}

function endsAt(text: string, end: number): boolean {
  AFTER.lastIndex = end;
  return AFTER.test(text);
}

function formsOf(path: string): string[] {
  const home = homedir();
  const inHome = isInside(home, path) ? [`~${sep}${relative(home, path)}`] : [];
  const all = [path, ...inHome];
  const quoted = all.map((one) => one.replaceAll(' ', '\\ '));
  const withSlashes = all.map((one) => one.replaceAll('\\', '/'));
  return [...new Set([...all, ...quoted, ...withSlashes, pathToFileURL(path).href])];
}
