import { shareChange } from '#page/foundation/spaces/shared-changes.ts';
import { proxyUpdateSpaceProject } from '#page/foundation/spaces/spaces-api.ts';
import { getProjects, tasksOfProject } from '../neighbours.ts';
import type { RecordedTask } from '../task/recorded-tasks.ts';
import { claimForTask, getTaskRecord } from '../transcript/task-records.ts';

/** The names that agents gave to sessions, by the id of the session's first task. */
const givenNames = new Map<string, string>();

/**
 * Names a session after its first task only, because later the user knows it by that name. The agents may
 * refine the name until the user changes it. Returns the session's name for the task's history record.
 */
export function nameProject({ projectId, taskId }: RecordedTask, name: string): string {
  const title = name.trim();
  if (!projectId || !title) return title;
  const isNamed = getTaskRecord(taskId)?.done?.includes('name');
  void claimForTask(taskId, 'name');
  const { getProjectById, updateProject } = getProjects();
  const { name: known, spaceId } = getProjectById(projectId) ?? {};
  if (hasEarlierTask(projectId, taskId)) return known || title;
  if (known && isNamed && known !== givenNames.get(taskId)) return known;
  givenNames.set(taskId, title);
  if (known === title) return title;
  updateProject(projectId, { name: title });
  // After a reload, lists get the name from the cloud.
  if (spaceId) {
    proxyUpdateSpaceProject(spaceId, projectId, { name: title }).then(
      () => shareChange({ kind: 'session-renamed', projectId, name: title }),
      (error) => console.warn(`The cloud did not take the name of session ${projectId}:`, error),
    );
  }
  return title;
}

/** Whether the session had begun before this task. */
export function hasEarlierTask(projectId: string, taskId: string): boolean {
  const tasks = tasksOfProject(projectId);
  const place = tasks.findIndex(([id]) => id === taskId);
  return tasks.slice(0, place).some(([, { messages }]) => messages.length > 0);
}
