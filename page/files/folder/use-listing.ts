import { useEffect, useMemo, useState } from 'react';
import { useAuthStore } from '#page/foundation/account/auth-store.ts';
import { useHost } from '#page/foundation/host.tsx';
import type { PreviewFile } from '#page/foundation/tabs/preview-tabs.ts';
import { useActiveChat } from '#page/run-engine/projects/project-store.ts';
import { taskFilesSignature } from '../task-files.ts';
import { type ListingTarget, listFiles } from './list-files.ts';
import type { FolderPlace } from './use-folder-place.ts';

/** A task that writes several files at once causes one listing. */
const PAUSE_MS = 120;

/** Lists the files again whenever the active task has written some. */
export function useListing({ space, spaceId, targets, taskId }: FolderPlace) {
  const { desktopIpc } = useHost();
  const email = useAuthStore((state) => state.email);
  const userId = useAuthStore((state) => state.user_id);
  const written = useActiveChat((chat) => taskFilesSignature(chat?.tasks[taskId ?? '']));
  const [files, setFiles] = useState<PreviewFile[] | null>(null);
  const [isListing, setIsListing] = useState(true);
  const rootPath = space?.rootPath;
  const targetsKey = JSON.stringify(targets);
  const wanted = useMemo<ListingTarget[]>(() => JSON.parse(targetsKey), [targetsKey]);

  // biome-ignore lint/correctness/useExhaustiveDependencies: written files are listed again.
  useEffect(() => {
    if (!email || wanted.length === 0) return setIsListing(false);
    const listing = new AbortController();
    const { signal } = listing;
    setIsListing(true);
    const start = setTimeout(async () => {
      const request = { targets: wanted, email, userId, spaceId, rootPath, desktopIpc, signal };
      const found = await listFiles(request).catch((error) => {
        if (!signal.aborted) console.error('[Folder] Failed to fetch files:', error);
        return null;
      });
      if (signal.aborted) return;
      // After a failure the files already shown stay.
      if (found) setFiles(found);
      setIsListing(false);
    }, PAUSE_MS);
    return () => {
      clearTimeout(start);
      listing.abort();
    };
  }, [wanted, email, userId, spaceId, rootPath, desktopIpc, written]);

  return { files, isListing };
}
