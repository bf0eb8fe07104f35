interface Overview {
  /** The folders at the top, each with the number of its files. */
  folders: { path: string; about: string }[];
  /** Those at the top come first. */
  files: string[];
}

/**
 * Arranges what a folder contains for a list that has no room for all of it: otherwise, it would end somewhere in the
 * first folder. The paths have slashes. Folders that are `unopened` end with one, and may contain any number of files.
 */
export function overviewOf(files: string[], unopened: string[] = []): Overview {
  const counts = new Map<string, number>();
  const incomplete = new Set<string>();
  for (const path of unopened) {
    const folder = topFolderOf(path);
    counts.set(folder, 0);
    incomplete.add(folder);
  }
  for (const path of files) {
    const folder = topFolderOf(path);
    if (folder) counts.set(folder, (counts.get(folder) ?? 0) + 1);
  }
  const depthOf = (path: string) => path.split('/').length;
  return {
    folders: [...counts]
      .sort(([one], [other]) => (one < other ? -1 : 1))
      .map(([path, count]) => ({
        path,
        about: describeCount(count, incomplete.has(path)),
      })),
    files: files.toSorted((one, other) => depthOf(one) - depthOf(other)),
  };
}

function describeCount(count: number, isIncomplete: boolean): string {
  if (isIncomplete) return count > 0 ? `at least ${countFiles(count)}` : 'not opened';
  return countFiles(count);
}

function countFiles(count: number): string {
  return count === 1 ? '1 file' : `${count} files`;
}

/** With its slash; empty for what is at the top itself. */
function topFolderOf(path: string): string {
  return path.slice(0, path.indexOf('/') + 1);
}
