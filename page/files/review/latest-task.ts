import { shallow } from 'zustand/shallow';
import { type Tasks, usePreviewedTasks } from '../previewed-tasks.ts';
import { collectVisibleTaskFiles } from '../task-files.ts';
import { collectTaskFilePaths } from './local-changes.ts';

/** The newest run of the session whose preview is shown; empty when there is none. */
export function useLatestTaskId(): string {
  return usePreviewedTasks(findLatestTaskId);
}

function findLatestTaskId(tasks: Tasks): string {
  // Task ids start with their creation time.
  const timeOf = (id: string) => Number.parseInt(id, 10) || 0;
  return Object.keys(tasks).reduce(
    (latest, id) => (latest && timeOf(id) < timeOf(latest) ? latest : id),
    '',
  );
}

/** The local files that a run has listed, or only those of them that are older. */
export function useTaskFilePaths(runId: string, which: 'all' | 'edited' = 'all'): string[] {
  return usePreviewedTasks((tasks) => {
    const files = collectVisibleTaskFiles(tasks[runId]);
    return collectTaskFilePaths(
      files.filter(({ artifactChange }) => which === 'all' || artifactChange === 'changed'),
    );
  }, shallow);
}
