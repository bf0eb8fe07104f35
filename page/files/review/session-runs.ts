import { useMemo, useSyncExternalStore } from 'react';
import { usePageTabStore } from '#page/foundation/tabs/page-tab-store.ts';
import type { ChatTask } from '#page/run-engine/chat/task/task-types.ts';
import { getProjectStore, useProjectStore } from '#page/run-engine/projects/project-store.ts';
import { collectVisibleTaskFiles } from '../task-files.ts';
import { collectTaskFilePaths } from './local-changes.ts';

type Tasks = Record<string, ChatTask>;

/** The newest run of the session whose preview is shown; empty when there is none. */
export function useLatestTaskId(): string {
  return useTasks(findLatestTaskId);
}

function findLatestTaskId(chats: Tasks[]): string {
  // Task ids start with their creation time.
  const timeOf = (id: string) => Number.parseInt(id, 10) || 0;
  return chats
    .flatMap((tasks) => Object.keys(tasks))
    .reduce((latest, id) => (latest && timeOf(id) < timeOf(latest) ? latest : id), '');
}

/** The local files that a run has listed. The same list stays the same object. */
export function useTaskFilePaths(runId: string): string[] {
  const paths = useTasks((chats) => {
    const files = chats.flatMap((tasks) => collectVisibleTaskFiles(tasks[runId]));
    return JSON.stringify(collectTaskFilePaths(files));
  });
  return useMemo(() => JSON.parse(paths), [paths]);
}

/** Reads a text from the tasks of each of the session's chats, the oldest chat first. */
function useTasks(read: (chats: Tasks[]) => string): string {
  const projectId = usePageTabStore((state) => state.sessionPreviewProjectId);
  const chatStores = useProjectStore((state) => state.projects[projectId ?? '']?.chatStores);
  // biome-ignore lint/correctness/useExhaustiveDependencies: the chats are read through the project.
  const chats = useMemo(
    () => (projectId ? getProjectStore().getAllChatStores(projectId) : []),
    [projectId, chatStores],
  );
  const subscribe = useMemo(
    () => (listener: () => void) => {
      const stops = chats.map(({ chatStore }) => chatStore.subscribe(listener));
      return () => {
        for (const stop of stops) stop();
      };
    },
    [chats],
  );
  return useSyncExternalStore(subscribe, () =>
    read(chats.map(({ chatStore }) => chatStore.getState().tasks)),
  );
}
