/*
 * Turns two kinds of records into ReviewFile objects: a run's overlays in a Space, and the backup
 * copies beside local files. Both ways ask reviewListBackups for the copies, take the first as the
 * side before, and end in toReviewFile, which adds the sizes and flags. Overlays and backup
 * records are matched by path with forward slashes, as the two may be written differently.
 */
import type { Overlay } from '#api/cloud.ts';
import type { DesktopApi } from '#bridge/contract.ts';
import type { FileBackups } from '#bridge/records.ts';
import { proxyFetchSpaceProjectOverlays } from '#page/foundation/spaces/spaces-api.ts';
import { type ReviewFile, sizeFlags } from './review-file.ts';

type Backups = Pick<DesktopApi, 'reviewListBackups'>;

const STATUSES = ['added', 'modified', 'deleted'] as const;

const withSlashes = (path: string) => path.replaceAll('\\', '/');

/** The changes that a run keeps apart from the Space until they are applied. */
export async function findOverlayChanges(
  { reviewListBackups }: Backups,
  { spaceId, projectId, runId }: { spaceId: string; projectId: string; runId: string },
): Promise<ReviewFile[]> {
  const { overlays } = await proxyFetchSpaceProjectOverlays(spaceId, projectId);
  const changes = overlays.flatMap((overlay) => {
    const status = STATUSES.find((one) => one === overlay.status);
    if (!status || overlay.run_id !== runId) return [];
    return { path: overlay.path, status, sourcePath: getOverlaySourcePath(overlay) };
  });
  // A change without a source path adds nothing here, and a path that several changes share is
  // asked for once.
  const sourcePaths = [...new Set(changes.flatMap(({ sourcePath }) => sourcePath ?? []))];
  const records = sourcePaths.length > 0 ? await reviewListBackups(sourcePaths) : [];
  const recordOf = new Map(records.map((record) => [withSlashes(record.path), record]));

  return changes.map(({ path, status, sourcePath }) => {
    const record = recordOf.get(sourcePath ?? '');
    return toReviewFile({
      id: `overlay:${runId}:${path}`,
      path,
      status,
      absPath: sourcePath ?? '',
      before: record && beforeOverlay(record, status),
      afterSize: status === 'deleted' ? null : (record?.size ?? null),
    });
  });
}

/** A deleted file may still exist until the overlay is applied. */
function beforeOverlay({ path, exists, size, backups }: FileBackups, status: string) {
  // The oldest copy comes first. Without one, a deleted file that is still on disk stands for
  // itself, as its present content is what the deletion takes away. Other changes are left without
  // a side before.
  if (backups[0] || status !== 'deleted' || !exists) return backups[0];
  return { path, size: size ?? 0 };
}

function getOverlaySourcePath({ path, metadata }: Overlay): string | null {
  const { source_path: source, source_root: root } = metadata ?? {};
  if (source?.trim()) return withSlashes(source.trim());
  if (!root?.trim()) return null;
  // Root `C:\work\` and path `/src/a.ts` give `C:/work/src/a.ts`, with a single slash at the
  // joint.
  return withSlashes(`${root.trim().replace(/[\\/]+$/, '')}/${path.replace(/^[\\/]+/, '')}`);
}

interface TaskFiles {
  taskFilePaths: string[];
  editedFilePaths: string[];
  spaceRoot: string | null;
}

/** Finds a run's changes by the backup copies beside its files. */
export async function findBackupChanges(
  { reviewListBackups }: Backups,
  { taskFilePaths, editedFilePaths, spaceRoot }: TaskFiles,
): Promise<ReviewFile[]> {
  if (taskFilePaths.length === 0) return [];
  const records = await reviewListBackups(taskFilePaths);
  const edited = new Set(editedFilePaths);
  // A missing file is deleted, whatever copies it has. An existing one is modified if it has a
  // copy or was listed as edited, and added otherwise.
  return records.map(({ path, exists, size, backups: [before] }) =>
    toReviewFile({
      id: `file:${withSlashes(path)}`,
      path: toRootRelativePath(path, spaceRoot),
      status: !exists ? 'deleted' : before || edited.has(path) ? 'modified' : 'added',
      absPath: path,
      before,
      afterSize: exists ? size : null,
    }),
  );
}

function toRootRelativePath(path: string, root: string | null): string {
  const plain = withSlashes(path);
  // The slash at the end keeps the root `/work` from matching `/workshop/a.ts`.
  const start = root && `${withSlashes(root).replace(/\/$/, '')}/`;
  return start && plain.startsWith(start) ? plain.slice(start.length) : plain;
}

type Change = Pick<ReviewFile, 'id' | 'path' | 'status' | 'absPath' | 'afterSize'> & {
  /** The oldest copy: what the file was before the first change. */
  before: { path: string; size: number } | undefined;
};

function toReviewFile({ before, ...change }: Change): ReviewFile {
  const file = { ...change, bakPath: before?.path ?? null, beforeSize: before?.size ?? null };
  return {
    ...file,
    ...sizeFlags(file),
    beforeUnavailable: change.status === 'modified' && !before,
  };
}

const BACKUP_PATTERN = /\.\d{8}_\d{6}\.bak$/;

/** Keeps the local files among what a task has listed, without the copies of earlier versions. */
export function collectTaskFilePaths(files: { path?: string }[]): string[] {
  const paths = files.map(({ path }) => path?.trim() ?? '');
  // Only absolute paths stay, such as `/work/a.txt` or `C:\work\a.txt`. A name like
  // `a.txt.12345678_123456.bak` is a copy and is dropped.
  return [...new Set(paths)]
    .filter((path) => /^(?:\/|[a-z]:[\\/])/i.test(path) && !BACKUP_PATTERN.test(path))
    .sort();
}
