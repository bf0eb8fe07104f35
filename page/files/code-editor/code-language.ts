import { lastPathSegment } from '#page/foundation/file-names.ts';

export interface KnownLanguage {
  id: string;
  /** Whole file names, such as "Dockerfile". */
  filenames?: string[];
  /** With their dots. */
  extensions?: string[];
}

/** Finds a language by the file's name, or else by its longest known extension. */
export function codeLanguageForPath(path: string, languages: readonly KnownLanguage[]): string {
  const name = /[\\/]$/.test(path) ? '' : lastPathSegment(path).toLowerCase();
  if (!name) return 'plaintext';
  const named = languages.find(({ filenames }) =>
    filenames?.some((known) => known.toLowerCase() === name),
  );
  if (named) return named.id;

  let best = { id: 'plaintext', length: 0 };
  for (const { id, extensions = [] } of languages) {
    for (const extension of extensions) {
      const { length } = extension;
      const fits = extension.startsWith('.') && name.endsWith(extension.toLowerCase());
      if (fits && name.length > length && length > best.length) best = { id, length };
    }
  }
  return best.id;
}
