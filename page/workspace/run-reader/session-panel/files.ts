/*
 * Works out which files the runs have left behind, and which of them can be opened. The events are
 * replayed from the oldest run to the newest, so that later writes and deletions overrule earlier
 * ones. A file is known by its path or its artifact id, and a shared map ties the two together
 * during the replay. The rows themselves can't be opened until findOpenableFiles has matched them
 * with the listed files by path.
 */
import { extensionOf, lastPathSegment } from '#page/foundation/file-names.ts';
import type { PreviewFile } from '#page/foundation/tabs/preview-tabs.ts';
import { normalizeRelativePath } from '../files/file-paths.ts';
import { byCurrency, type SessionFileItem } from './session-items.ts';
import { type SessionRun, timeOfNode } from './session-runs.ts';

interface FileEvent {
  artifactId?: string;
  relativePath?: string;
  name?: string;
  change: 'generated' | 'changed' | 'deleted' | undefined;
  time: number;
}

/** The files that the runs have written and not deleted. */
export function deriveSessionFiles(runs: readonly SessionRun[]): SessionFileItem[] {
  const files = new Map<string, SessionFileItem>();
  /** Later events may know a file by its id only. */
  const keysById = new Map<string, string>();
  // The runs come newest first. Replayed in that order, a deletion would run before the write that
  // it undoes, and the file would stay.
  for (const run of runs.toReversed()) {
    for (const { artifactId, relativePath: given, name: givenName, change, time } of eventsOf(
      run,
    )) {
      const relativePath = normalizeRelativePath(given) ?? undefined;
      // A known id leads back to the row that it was first seen with. After an event with the path
      // out/tea.txt and the id a1, one that has just a1 still gets the key out/tea.txt.
      const key = keysById.get(artifactId ?? '') ?? relativePath ?? artifactId;
      if (!key) continue;
      if (artifactId) keysById.set(artifactId, key);
      // The id keeps its key after a deletion, so a file that is written again returns under the
      // same key, but with a new createdAt.
      if (change === 'deleted') {
        files.delete(key);
        continue;
      }
      const known = files.get(key);
      const name = givenName || lastPathSegment(relativePath ?? '') || key;
      // The row is replaced, not changed, so what must survive is taken from known: a missing path
      // or id, the first createdAt, and that the current run has touched the file.
      files.set(key, {
        id: key,
        file: {
          name,
          type: extensionOf(name),
          path: '',
          relativePath: relativePath ?? known?.file.relativePath,
          artifactId: artifactId ?? known?.file.artifactId,
          artifactChange: change,
        },
        historical: !run.isCurrent && known?.historical !== false,
        createdAt: known?.createdAt ?? time,
        updatedAt: Math.max(time, known?.updatedAt ?? 0),
      });
    }
  }
  return [...files.values()].sort(
    (one, other) => byCurrency(one, other) || other.updatedAt - one.updatedAt,
  );
}

/**
 * An unknown operation still lists the file, but without a kind of change.
 */
const CHANGES = {
  created: 'generated',
  updated: 'changed',
  deleted: 'deleted',
  unknown: undefined,
} as const;

/** The files reported while the agents worked, followed by those found after they had finished. */
function eventsOf(run: SessionRun): FileEvent[] {
  const reported = run.nodes.flatMap((node): FileEvent[] => {
    if (node.kind !== 'artifact') return [];
    const { artifactId, relativePath, name, operation } = node;
    return [
      { artifactId, relativePath, name, change: CHANGES[operation], time: timeOfNode(node, run) },
    ];
  });
  const detected = run.artifacts.map(
    ({ artifactId, relativePath, name, artifactChange, modifiedAt }) => ({
      artifactId,
      relativePath,
      name,
      change: artifactChange,
      time: modifiedAt ?? run.updatedAt,
    }),
  );
  return [...reported, ...detected];
}

/**
 * Returns the files as they can be opened, by the ids of their rows. A file that isn't listed is gone,
 * and two with the same path can't be told apart.
 */
export function findOpenableFiles(
  files: readonly SessionFileItem[],
  listed: readonly PreviewFile[],
): Map<string, PreviewFile> {
  // Null marks a path that several files share.
  const byPath = new Map<string, PreviewFile | null>();
  for (const file of listed) {
    const path = normalizeRelativePath(file.relativePath);
    if (!path) continue;
    const other = byPath.get(path);
    // The same file listed twice is no conflict. Once a path is null it stays so, even if a third
    // file has it.
    byPath.set(path, other === undefined || other?.path === file.path ? file : null);
  }
  const openable = new Map<string, PreviewFile>();
  for (const { id, file } of files) {
    const found = byPath.get(file.relativePath ?? '');
    // The place to open comes from the listed file, the name and artifact id from the row.
    if (found) openable.set(id, { ...found, name: file.name, artifactId: file.artifactId });
  }
  return openable;
}
