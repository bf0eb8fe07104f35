/*
 * Finds which of a session's files exist, through the desktop host if it is there and the space
 * has a root folder, and otherwise through listFiles. A change of the paths, the account, the
 * folder or the finished state of the active task cancels the current listing and starts another
 * after a pause. The files found before stay until a listing succeeds, and pending compares the
 * current paths with those of the last completed attempt.
 */
import { useEffect, useMemo, useState } from 'react';
import { listFiles } from '#page/files/index.ts';
import { useAuthStore } from '#page/foundation/account/auth-store.ts';
import { useHost } from '#page/foundation/host.tsx';
import { holdPreviewRoot, previewRootsDeclared } from '#page/foundation/preview-roots.ts';
import { useSpaceStore } from '#page/foundation/spaces/space-store.ts';
import type { PreviewFile } from '#page/foundation/tabs/preview-tabs.ts';
import { useActiveTask } from '../chat/use-active-task.ts';

/** The host lists no more at a time. */
const FILES_AT_ONCE = 500;
/** Several files that are written at once cause one listing. */
const PAUSE_MS = 120;

interface SessionFiles {
  found: PreviewFile[];
  /** The paths that have yet to be looked for. */
  pending: ReadonlySet<string>;
}

/** Of the files with these relative paths, finds those that exist in the session's folder. */
export function useSessionFiles(projectId: string | null, relativePaths: string[]): SessionFiles {
  const { desktopIpc } = useHost();
  const email = useAuthStore((state) => state.email);
  const userId = useAuthStore((state) => state.user_id);
  const spaceId = useSpaceStore(({ projectIdIndex }) => projectIdIndex[projectId ?? '']);
  const root = useSpaceStore(({ spaces }) => spaces[spaceId ?? '']?.rootPath);
  const isFinished = useActiveTask((task) => task?.status === 'finished');
  // As text, the paths are compared by value, so a new array with the same content doesn't restart
  // the effect.
  const paths = JSON.stringify(relativePaths);
  const [found, setFound] = useState<PreviewFile[]>([]);
  const [soughtPaths, setSoughtPaths] = useState('[]');

  // Effects run in order, so the root is held before the listing below waits for the roots to be
  // declared.
  useEffect(() => (root ? holdPreviewRoot(root) : undefined), [root]);
  // biome-ignore lint/correctness/useExhaustiveDependencies: a task writes its last files as it finishes.
  useEffect(() => {
    const wanted: string[] = JSON.parse(paths);
    // With nothing to look for, the state is settled at once and no path stays pending.
    if (!projectId || !email || wanted.length === 0) {
      setFound([]);
      setSoughtPaths(paths);
      return;
    }
    const listing = new AbortController();
    const { signal } = listing;

    async function list(): Promise<PreviewFile[]> {
      if (desktopIpc && root) {
        await previewRootsDeclared();
        const listed: PreviewFile[] = [];
        // 1200 paths are asked for in three parts, starting at 0, 500 and 1000, one after the
        // other. An abort stops the loop before its next request, but not the one under way.
        for (let start = 0; start < wanted.length && !signal.aborted; start += FILES_AT_ONCE) {
          const part = wanted.slice(start, start + FILES_AT_ONCE);
          listed.push(...(await desktopIpc.invoke('get-workspace-file-list', root, part)));
        }
        return listed;
      }
      const targets = [{ id: projectId ?? '' }];
      return listFiles({ targets, email: email ?? '', userId, spaceId, desktopIpc, signal });
    }
    const start = setTimeout(async () => {
      const listed = await list().catch((error) => {
        if (!signal.aborted) console.warn("[SidePanel] Failed to list the session's files:", error);
        return null;
      });
      // An outdated listing may still come to its end, and must not overwrite the state of the one
      // that followed.
      if (signal.aborted) return;
      // After a failure, the files found earlier are kept. The paths count as sought all the same,
      // or they would stay pending.
      if (listed) setFound(listed);
      setSoughtPaths(paths);
    }, PAUSE_MS);
    // The first call stops a listing that hasn't begun, the second one that has.
    return () => {
      clearTimeout(start);
      listing.abort();
    };
  }, [projectId, email, userId, spaceId, root, desktopIpc, paths, isFinished]);

  const pending = useMemo(() => {
    // If a and b were sought and a, b and c are wanted now, only c is pending.
    const sought = new Set<string>(JSON.parse(soughtPaths));
    return new Set<string>(JSON.parse(paths).filter((path: string) => !sought.has(path)));
  }, [paths, soughtPaths]);
  return { found, pending };
}
