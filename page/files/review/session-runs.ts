import { useMemo, useSyncExternalStore } from 'react';
import { usePageTabStore } from '#page/foundation/tabs/page-tab-store.ts';
import type { ChatTask } from '#page/run-engine/chat/task/task-types.ts';
import { useProjectStore } from '#page/run-engine/projects/project-store.ts';
import { collectVisibleTaskFiles } from '../task-files.ts';
import { collectTaskFilePaths } from './local-changes.ts';

type Tasks = Record<string, ChatTask>;
const NO_TASKS: Tasks = {};

/** The newest run of the session whose preview is shown; empty when there is none. */
export function useLatestTaskId(): string {
  return useTasks(findLatestTaskId);
}

function findLatestTaskId(tasks: Tasks): string {
  // Task ids start with their creation time.
  const timeOf = (id: string) => Number.parseInt(id, 10) || 0;
  return Object.keys(tasks).reduce(
    (latest, id) => (latest && timeOf(id) < timeOf(latest) ? latest : id),
    '',
  );
}

/** The local files that a run has listed. The same list stays the same object. */
export function useTaskFilePaths(runId: string): string[] {
  const paths = useTasks((tasks) =>
    JSON.stringify(collectTaskFilePaths(collectVisibleTaskFiles(tasks[runId]))),
  );
  return useMemo(() => JSON.parse(paths), [paths]);
}

/** Reads a text from the session's tasks. */
function useTasks(read: (tasks: Tasks) => string): string {
  const projectId = usePageTabStore((state) => state.sessionPreviewProjectId);
  const chat = useProjectStore((state) => state.projects[projectId ?? '']?.chat);
  const subscribe = useMemo(() => chat?.subscribe ?? (() => () => {}), [chat]);
  return useSyncExternalStore(subscribe, () => read(chat?.getState().tasks ?? NO_TASKS));
}
