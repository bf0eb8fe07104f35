import type { Entry, FolderContent } from '../read-folders.ts';

/** What folders contain, in a form that another thread can receive much faster. */
export interface PackedContents {
  folders: { names: string; count: number; error?: string }[];
  /** The numbers of each entry, one after the other. A folder has zeros. */
  stats: Float64Array<ArrayBuffer>;
}

/** The only character that no name contains, besides the slash. */
const SEPARATOR = '\0';

export function packContents(contents: FolderContent[]): PackedContents {
  const numbers: number[] = [];
  const folders = contents.map((entries) => {
    if (typeof entries === 'string') return { names: '', count: 0, error: entries };
    for (const { stats } of entries) {
      if (!stats) numbers.push(0, 0, 0, 0, 0, 0);
      else {
        const { mode, size, mtimeMs, ctimeMs, birthtimeMs, blocks } = stats;
        numbers.push(mode, size, mtimeMs, ctimeMs, birthtimeMs, blocks);
      }
    }
    return { names: entries.map(({ name }) => name).join(SEPARATOR), count: entries.length };
  });
  return { folders, stats: Float64Array.from(numbers) };
}

export function unpackContents({ folders, stats }: PackedContents): FolderContent[] {
  let at = 0;
  const next = () => stats[at++] ?? 0;
  const nextStats = () => ({
    mode: next(),
    size: next(),
    mtimeMs: next(),
    ctimeMs: next(),
    birthtimeMs: next(),
    blocks: next(),
  });
  return folders.map(({ names, count, error }) => {
    if (error !== undefined) return error;
    if (count === 0) return [];
    return names.split(SEPARATOR).map((name): Entry => {
      const found = nextStats();
      return { name, stats: found.mode === 0 ? null : found };
    });
  });
}
