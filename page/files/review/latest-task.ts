import { shallow } from 'zustand/shallow';
import type { ChatTask } from '#page/run-engine/chat/index.ts';
import { type Tasks, usePreviewedTasks } from '../previewed-tasks.ts';
import { collectVisibleTaskFiles } from '../task-files.ts';
import { collectTaskFilePaths } from './local-changes.ts';

/**
 * The run to review in the session whose preview is shown; empty when there is none. That is the newest one, unless
 * it hasn't changed a file yet, or the user is still writing a comment on another.
 */
export function useReviewedTaskId(commentedId: string | undefined): string {
  return usePreviewedTasks((tasks) =>
    commentedId && tasks[commentedId] ? commentedId : findLatestTaskId(tasks),
  );
}

export function findLatestTaskId(tasks: Tasks): string {
  // Task ids start with their creation time.
  const timeOf = (id: string) => Number.parseInt(id, 10) || 0;
  const newestFirst = Object.keys(tasks)
    .reverse()
    .sort((one, other) => timeOf(other) - timeOf(one));
  return newestFirst.find((id) => hasChangedFiles(tasks[id])) ?? newestFirst[0] ?? '';
}

/** Most tasks are the same as at the last look, which comes with every step of the agents. */
const known = new WeakMap<ChatTask, boolean>();

function hasChangedFiles(task: ChatTask | undefined): boolean {
  if (!task) return false;
  const has =
    known.get(task) ??
    (collectVisibleTaskFiles(task).length > 0 || Number(task.artifactManifestDeletedCount) > 0);
  known.set(task, has);
  return has;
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
