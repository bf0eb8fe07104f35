/*
 * Finds the folder in which a session works. A Space's root path wins and is read straight from
 * the stores; only without one does an effect ask the desktop bridge for the project's folder and
 * keep the answer in local state.
 */
import { useEffect, useState } from 'react';
import { useAuthStore } from '#page/foundation/account/auth-store.ts';
import { useHost } from '#page/foundation/host.tsx';
import { useSpaceStore } from '#page/foundation/spaces/space-store.ts';
import { usePageTabStore } from '#page/foundation/tabs/page-tab-store.ts';
import { useProjectStore } from '#page/run-engine/projects/project-store.ts';

/**
 * Where the session works: in the Space's folder, or else in one for its own files. Undefined until it
 * is known, and null when there is none.
 */
export function useSessionFolder(): string | null | undefined {
  const { desktopApi } = useHost();
  const email = useAuthStore((state) => state.email);
  const userId = useAuthStore((state) => state.user_id);
  const projectId = usePageTabStore((state) => state.sessionPreviewProjectId);
  const projectSpaceId = useProjectStore((state) => state.getProjectById(projectId)?.spaceId);
  const root = useSpaceStore(
    ({ spaces, activeSpaceId }) => spaces[projectSpaceId ?? activeSpaceId ?? '']?.rootPath,
  );
  const [outputFolder, setOutputFolder] = useState<string | null>();
  useEffect(() => {
    if (root) return;
    if (!desktopApi || !email || !projectId) return setOutputFolder(null);
    let isCurrent = true;
    // Forgets the folder of the previous project, so that callers see "not known yet" while the
    // next one is asked for.
    setOutputFolder(undefined);
    // A failed request and an empty answer both end as null, so nobody waits for ever. An answer
    // that comes after the cleanup is dropped, because it belongs to earlier inputs.
    desktopApi
      .getProjectFolderPath(email, projectId, userId ?? undefined)
      .catch(() => null)
      .then((folder) => isCurrent && setOutputFolder(folder || null));
    return () => {
      isCurrent = false;
    };
  }, [root, desktopApi, email, projectId, userId]);
  return root || outputFolder;
}
