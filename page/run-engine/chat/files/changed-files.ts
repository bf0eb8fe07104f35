/*
 * Asks the local backend which files a task changed and turns its loosely typed answer into
 * TaskFileEntry objects. fetchTaskArtifactChanges makes the request, readManifest reads the
 * envelope and normalizeArtifactList the items. Types are checked on the way, so a malformed
 * optional value becomes a default or undefined rather than an error. normalizePath gives paths
 * the one form in which they are compared.
 */
import { isRecord } from '#api/json.ts';
import { currentUser } from '#page/foundation/account/current-user.ts';
import { extensionOf, lastPathSegment } from '#page/foundation/file-names.ts';
import { getHost } from '#page/foundation/host.tsx';
import { type JsonRecord, stringOf } from '#page/foundation/json-value.ts';
import { localGet } from '#page/foundation/requests/local-backend.ts';
import type { AssetRef } from '#page/foundation/tabs/preview-tabs.ts';
import type { TaskFileEntry } from '../task/task-types.ts';

export interface FoundFiles {
  files: TaskFileEntry[];
  deletedCount?: number;
  scanStatus?: string;
  truncated?: boolean;
}

/** The files that a task wrote or changed; undefined if the backend doesn't say. */
export async function fetchTaskArtifactChanges(
  taskId: string,
  projectId: string,
): Promise<FoundFiles | undefined> {
  const user = currentUser();
  // Undefined means that the changes are unknown, in contrast to a result with an empty list.
  if (!getHost().desktopIpc || !user) return undefined;
  try {
    const answer: unknown = await localGet('/files/changes', {
      task_id: taskId,
      project_id: projectId,
      ...user,
    });
    // An answer that isn't a record is taken for the list itself; if it's no array either, the
    // result has no files.
    return readManifest(isRecord(answer) ? answer : { artifacts: answer });
  } catch (error) {
    console.log(`[Artifacts] No local changes for task ${taskId}`, error);
    return undefined;
  }
}

export function readManifest(manifest: JsonRecord): FoundFiles {
  const { artifacts, deleted_count, scan_status, truncated } = manifest;
  // A missing count reads as 0 and a missing scan status as complete, so an answer that is just a
  // list passes for a full scan.
  return {
    files: normalizeArtifactList(artifacts),
    deletedCount: typeof deleted_count === 'number' ? deleted_count : 0,
    scanStatus: typeof scan_status === 'string' ? scan_status : 'complete',
    truncated: truncated === true,
  };
}

export function normalizeArtifactList(items: unknown): TaskFileEntry[] {
  if (!Array.isArray(items)) return [];
  const files = new Map<string, TaskFileEntry>();
  for (const item of items.filter(isRecord)) {
    const path = normalizePath(item.path);
    const relativePath = normalizePath(item.relativePath);
    const name = (stringOf(item.filename) ?? '').trim() || lastPathSegment(path || relativePath);
    const artifactId = (stringOf(item.artifact_id) ?? '').trim();
    // The artifact id outranks the paths: two items with id 2 and different paths are one file,
    // and the first is kept. Lower case makes the keys ignore case.
    const key = (artifactId || relativePath || path).toLowerCase();
    if (!name || !key || files.has(key)) continue;
    // Without an explicit localPathAvailable, an item counts as available locally if it has a
    // path.
    const { uploadPolicy: policy, localPathAvailable, size, modifiedAt } = item;
    files.set(key, {
      name,
      type: extensionOf(name),
      path,
      relativePath: relativePath || undefined,
      isRemote: false,
      artifactId: artifactId || undefined,
      uploadPolicy: policy === 'agent_generated' || policy === 'metadata_only' ? policy : undefined,
      localPathAvailable:
        typeof localPathAvailable === 'boolean' ? localPathAvailable : path !== '',
      assetRef: readAssetRef(item.asset_ref),
      artifactChange: item.changeType === 'generated' ? 'generated' : 'changed',
      size: typeof size === 'number' && size >= 0 ? size : undefined,
      modifiedAt: typeof modifiedAt === 'number' ? modifiedAt : undefined,
    });
  }
  return [...files.values()];
}

/** Returns nothing without a key, because the file couldn't be fetched. */
export function readAssetRef(value: unknown): AssetRef | undefined {
  if (!isRecord(value) || typeof value.key !== 'string') return undefined;
  const { chat_file_id, key, size } = value;
  return {
    key,
    bucket: stringOf(value.bucket) ?? '',
    filename: stringOf(value.filename) ?? '',
    contentType: stringOf(value.content_type) ?? '',
    ...(typeof chat_file_id === 'number' && { chatFileId: chat_file_id }),
    ...(typeof size === 'number' && { size }),
  };
}

export function normalizePath(path: unknown): string {
  // C:\out\a.md becomes C:/out/a.md; a missing path becomes an empty string, which callers test as
  // false.
  return (stringOf(path) ?? '').replaceAll('\\', '/').trim();
}
