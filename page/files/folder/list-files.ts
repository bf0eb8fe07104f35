import type { ProjectFile } from '#api/backend.ts';
import type { DesktopIpc } from '#bridge/contract.ts';
import { extensionOf, joinPath, lastPathSegment } from '#page/foundation/file-names.ts';
import { resolveLocalBaseUrl } from '#page/foundation/requests/connection.ts';
import { localGet } from '#page/foundation/requests/local-backend.ts';
import type { PreviewFile } from '#page/foundation/tabs/preview-tabs.ts';
import { filterVisibleProjectFiles } from '../task-files.ts';

/** A session, or a whole Space, whose files are wanted. */
export interface ListingTarget {
  id: string;
  /** The folder that contains its files in the tree. */
  folderName?: string;
  /** Previews aren't allowed to read its own folder, so the backend sends its files. */
  isServed?: boolean;
}

export interface ListingRequest {
  targets: ListingTarget[];
  email: string;
  userId: number | null;
  spaceId?: string;
  /** The folder that contains the files, if there is one. */
  rootPath?: string | null;
  /** Absent where the page can't reach the computer. */
  desktopIpc?: DesktopIpc;
  signal?: AbortSignal;
}

/** Lists what can be listed. Fails only when nothing could be. */
export async function listFiles(request: ListingRequest): Promise<PreviewFile[]> {
  const listings = await Promise.allSettled(
    request.targets.map(async (target) => {
      const files = await listTarget(target, request);
      const { folderName } = target;
      if (!folderName) return files;
      return files.map((file) => ({ ...file, relativePath: `${folderName}/${file.relativePath}` }));
    }),
  );
  request.signal?.throwIfAborted();
  const failures = listings.filter(({ status }) => status === 'rejected');
  for (const failure of failures) console.warn('Failed to list files:', failure);
  if (failures.length > 0 && failures.length === listings.length) {
    throw new Error('No files could be listed');
  }
  return filterVisibleProjectFiles(
    listings.flatMap((listing) => (listing.status === 'fulfilled' ? listing.value : [])),
  );
}

async function listTarget(
  { id, isServed }: ListingTarget,
  { email, userId, spaceId, rootPath, desktopIpc, signal }: ListingRequest,
): Promise<PreviewFile[]> {
  if (desktopIpc && !rootPath && !isServed) {
    const own = await desktopIpc.invoke('get-project-file-list', email, id, userId).catch(() => []);
    if (own.length > 0) return own;
  }
  const query = {
    project_id: id,
    email,
    space_id: spaceId,
    user_id: userId === null ? undefined : String(userId),
  };
  const [base, listed] = await Promise.all([
    resolveLocalBaseUrl(),
    localGet('/files', query, undefined, { signal }),
  ]);
  const root = desktopIpc && rootPath;
  return listed.map((file) => {
    const shared = sharedFields(file);
    // The window reads files faster than the backend sends them, and converts documents.
    if (root) return { ...shared, path: joinPath(root, shared.relativePath) };
    const path = /^https?:/i.test(file.url) ? file.url : base + file.url;
    return { ...shared, path, isRemote: true, supportsRanges: file.supportsRanges };
  });
}

function sharedFields({ filename, relativePath, size, modifiedAt }: ProjectFile) {
  const name = filename || lastPathSegment(relativePath);
  return { name, type: extensionOf(name), relativePath: relativePath || name, size, modifiedAt };
}
