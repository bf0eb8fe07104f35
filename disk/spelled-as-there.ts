import { existsSync } from 'node:fs';
import { join, parse, sep } from 'node:path';

/** A letter such as "ü" can be one character or, from most Mac programs, two. */
export const FORMS = ['NFC', 'NFD'] as const;

/** Returns the path as its files and folders are named, if only the form of letters such as "ü" differs. */
export function spelledAsThere(path: string): string {
  if (existsSync(path) || path.normalize('NFC') === path.normalize('NFD')) return path;
  const { root } = parse(path);
  const names = path.slice(root.length).split(sep);
  return names.reduce((folder, name) => {
    const places = [name, ...FORMS.map((form) => name.normalize(form))];
    return join(folder, places.find((one) => existsSync(join(folder, one))) ?? name);
  }, root);
}
