import { useCallback, useEffect, useMemo, useState } from 'react';
import { useAuthStore } from '#page/foundation/account/auth-store.ts';
import { useHost } from '#page/foundation/host.tsx';
import type { PreviewFile } from '#page/foundation/tabs/preview-tabs.ts';
import { useActiveChat } from '#page/run-engine/projects/index.ts';
import { taskFilesSignature } from '../task-files.ts';
import { type ListingTarget, listFiles } from './list-files.ts';
import type { FolderPlace } from './use-folder-place.ts';

/** A task that writes several files at once causes one listing. */
const PAUSE_MS = 120;
/** By then, a backend that has ended is usually back. */
const RETRY_MS = 3000;

/** Lists the files again whenever the active task has written some, and when the user returns to the window. */
export function useListing({ space, spaceId, targets, taskId }: FolderPlace) {
  const { desktopIpc } = useHost();
  const email = useAuthStore((state) => state.email);
  const userId = useAuthStore((state) => state.user_id);
  const written = useActiveChat((chat) => taskFilesSignature(chat?.tasks[taskId ?? '']));
  const [files, setFiles] = useState<PreviewFile[] | null>(null);
  const [isListing, setIsListing] = useState(true);
  const [hasFailed, setHasFailed] = useState(false);
  const [attempt, setAttempt] = useState(0);
  const listAgain = useCallback(() => setAttempt((attempt) => attempt + 1), []);
  useEffect(() => {
    window.addEventListener('focus', listAgain);
    return () => window.removeEventListener('focus', listAgain);
  }, [listAgain]);
  const rootPath = space?.rootPath;
  const targetsKey = JSON.stringify(targets);
  const wanted = useMemo<ListingTarget[]>(() => JSON.parse(targetsKey), [targetsKey]);

  // biome-ignore lint/correctness/useExhaustiveDependencies: written files, and what asks for it, cause another listing.
  useEffect(() => {
    if (!email || wanted.length === 0) return setIsListing(false);
    const listing = new AbortController();
    const { signal } = listing;
    const request = { targets: wanted, email, userId, spaceId, rootPath, desktopIpc, signal };
    setIsListing(true);
    let isRetry = false;
    async function list(): Promise<void> {
      const found = await listFiles(request).catch((error) => {
        if (!signal.aborted) console.error('[Folder] Failed to fetch files:', error);
        return null;
      });
      if (signal.aborted) return;
      if (!found) {
        // The files already shown stay.
        next = setTimeout(list, RETRY_MS);
        if (isRetry) {
          setHasFailed(true);
          setIsListing(false);
        }
        isRetry = true;
        return;
      }
      setFiles(found);
      setHasFailed(false);
      setIsListing(false);
    }
    let next = setTimeout(list, PAUSE_MS);
    return () => {
      clearTimeout(next);
      listing.abort();
    };
  }, [wanted, email, userId, spaceId, rootPath, desktopIpc, written, attempt]);

  return { files, isListing, hasFailed, retry: listAgain };
}
