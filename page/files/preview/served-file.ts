/*
 * Rewrites a file's path on the computer into an address of the backend's file stream when the
 * page runs in web mode. The stores supply the project, Space and user that the address names.
 */
import { getAuthStore } from '#page/foundation/account/auth-store.ts';
import { pathInFolder } from '#page/foundation/file-names.ts';
import { isWebMode } from '#page/foundation/host.tsx';
import { resolveLocalBaseUrl } from '#page/foundation/requests/connection.ts';
import { toQuery } from '#page/foundation/requests/paths.ts';
import { getSpaceStore } from '#page/foundation/spaces/space-store.ts';
import type { PreviewFile } from '#page/foundation/tabs/preview-tabs.ts';
import { getProjectStore } from '#page/run-engine/projects/index.ts';
import { isRemoteFile } from './load-preview.ts';

/** Agents name files by their path on the computer, where an ordinary web page has to ask the backend. */
export async function toServedFile(file: PreviewFile): Promise<PreviewFile> {
  if (!isWebMode() || isRemoteFile(file)) return file;
  const { activeProjectId } = getProjectStore();
  const { spaces, projectIdIndex, activeSpaceId } = getSpaceStore();
  // The Space of the active project goes before the active Space, as the two may differ.
  const space = spaces[projectIdIndex[activeProjectId ?? ''] ?? activeSpaceId ?? ''];
  const relativePath = pathInFolder(space?.rootPath, file.path);
  // A file outside the Space's folder has no relative path and is returned unchanged.
  if (!space || !relativePath) return file;

  const { email, user_id } = getAuthStore();
  // Without an active project, the Space's id takes its place. `remoteAssetReader` later reads
  // `path` from this query and replaces it to reach neighbouring files.
  const query = {
    project_id: activeProjectId ?? space.id,
    email,
    space_id: space.id,
    user_id,
    path: relativePath,
  };
  const base = await resolveLocalBaseUrl();
  // `isServedByBackend` recognizes addresses by `/files/stream?`, so a change of this form must be
  // made there too. `isRemote` makes the loader fetch the file instead of asking the desktop
  // bridge.
  return { ...file, path: `${base}/files/stream${toQuery(query)}`, relativePath, isRemote: true };
}
