import { useEffect, useState } from 'react';
import { useAuthStore } from '#page/foundation/account/auth-store.ts';
import { useHost } from '#page/foundation/host.tsx';
import { useSpaceStore } from '#page/foundation/spaces/space-store.ts';
import { usePageTabStore } from '#page/foundation/tabs/page-tab-store.ts';
import { useProjectStore } from '#page/run-engine/projects/index.ts';

/**
 * Where the session whose preview is shown works. Undefined until it is known, and null when there is no
 * such folder.
 */
export function useSessionFolder(): string | null | undefined {
  const projectId = usePageTabStore((state) => state.sessionPreviewProjectId);
  const projectSpaceId = useProjectStore((state) => state.getProjectById(projectId)?.spaceId);
  const root = useSpaceStore(
    ({ spaces, activeSpaceId }) => spaces[projectSpaceId ?? activeSpaceId ?? '']?.rootPath,
  );
  return useWorkFolder(root, projectId);
}

/** The Space's folder, or else the one in which the application keeps the session's own files. */
export function useWorkFolder(
  root: string | null | undefined,
  projectId: string | null,
): string | null | undefined {
  const { desktopApi } = useHost();
  const email = useAuthStore((state) => state.email);
  const userId = useAuthStore((state) => state.user_id);
  const [ownFolder, setOwnFolder] = useState<string | null>();
  useEffect(() => {
    if (root) return;
    if (!desktopApi || !email || !projectId) return setOwnFolder(null);
    let isCurrent = true;
    setOwnFolder(undefined);
    desktopApi
      .getProjectFolderPath(email, projectId, userId ?? undefined)
      .catch(() => null)
      .then((folder) => isCurrent && setOwnFolder(folder || null));
    return () => {
      isCurrent = false;
    };
  }, [root, desktopApi, email, projectId, userId]);
  return root || ownFolder;
}
