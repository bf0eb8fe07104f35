import { type ReactNode, use, useMemo } from 'react';
import { fetchAsDataUrl, listFiles } from '#page/files/index.ts';
import { getAuthStore } from '#page/foundation/account/auth-store.ts';
import { useHost } from '#page/foundation/host.tsx';
import { queryClient } from '#page/foundation/query-client.ts';
import { getSpaceStore, useSpaceStore } from '#page/foundation/spaces/space-store.ts';
import { getPageTabStore } from '#page/foundation/tabs/page-tab-store.ts';
import { previewFileAt } from '#page/foundation/tabs/preview-tabs.ts';
import { MarkdownContext, type MarkdownSurroundings } from '#page/kit/markdown/surroundings.ts';
import { getProjectStore, useProjectStore } from '#page/run-engine/projects/index.ts';
import { useFileOpening } from '../chat/messages/run-files/open-file.ts';
import { useActiveTask } from '../chat/use-active-task.ts';

interface Props {
  projectId: string | null;
  children: ReactNode;
}

/** Agents name files as seen from the folder in which they work. */
export function SessionLinks({ projectId, children }: Props) {
  const { desktopApi } = useHost();
  const surroundings = use(MarkdownContext);
  const folder = useSessionRoot(projectId);
  const { findFile } = useFileOpening(folder);
  const isPlayback = useActiveTask((task) => task?.type === 'share');
  const links = useMemo<MarkdownSurroundings>(() => {
    // A path in a shared task may lead to one of the user's own files.
    if (isPlayback) return { openAddress: surroundings.openAddress };
    const inFolder = { ...surroundings, folder, listFiles: () => listPaths(projectId) };
    if (desktopApi) return inFolder;
    // An ordinary browser gets the files from the backend.
    const findServed = (path: string) => {
      const { name, type = '' } = previewFileAt(path);
      return findFile({ name, type, path });
    };
    return {
      ...inFolder,
      openFile(path) {
        const file = findServed(path);
        if (file) getPageTabStore().openFilePreview(file);
        else surroundings.openFile?.(path);
      },
      async readImage(path) {
        const file = findServed(path);
        if (!file) throw new Error(`${path} is outside the session's folder`);
        return fetchAsDataUrl(file.path);
      },
    };
  }, [desktopApi, surroundings, folder, findFile, isPlayback, projectId]);
  return <MarkdownContext value={links}>{children}</MarkdownContext>;
}

/** Undefined where each task has a folder of its own. */
function useSessionRoot(projectId: string | null): string | undefined {
  const project = useProjectStore((state) => state.getProjectById(projectId));
  const root = useSpaceStore(({ spaces }) => spaces[project?.spaceId ?? '']?.rootPath);
  return project?.workdirMode === 'artifact-only' ? undefined : (root ?? undefined);
}

/** Long enough to scroll through a session with many answers. */
const LISTING_MS = 10_000;

async function listPaths(projectId: string | null): Promise<string[]> {
  const { email, user_id: userId } = getAuthStore();
  if (!projectId || !email) return [];
  const chat = getProjectStore().getActiveChatStore(projectId)?.getState();
  const taskId = chat?.activeTaskId ?? '';
  const listing = queryClient.fetchQuery({
    // The answer that ends a task may name what was written just before.
    queryKey: ['named-files', email, projectId, taskId, chat?.tasks[taskId]?.status],
    staleTime: LISTING_MS,
    async queryFn({ signal }) {
      const spaceId = getSpaceStore().projectIdIndex[projectId];
      const targets = [{ id: projectId }];
      const files = await listFiles({ targets, email, userId, spaceId, signal });
      return files
        .sort((one, other) => (other.modifiedAt ?? 0) - (one.modifiedAt ?? 0))
        .flatMap(({ relativePath }) => relativePath ?? []);
    },
  });
  return listing.catch(() => []);
}
