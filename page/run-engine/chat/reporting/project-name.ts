import { shareSessionName } from '#page/foundation/spaces/session-names.ts';
import { getProjects } from '../neighbours.ts';
import type { RecordedTask } from '../task/recorded-tasks.ts';
import { claimForTask, getTaskRecord, hasEarlierTask } from '../transcript/task-records.ts';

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
  const { name: known } = getProjectById(projectId) ?? {};
  if (hasEarlierTask(projectId, taskId)) return known || title;
  if (known && isNamed && known !== givenNames.get(taskId)) return known;
  givenNames.set(taskId, title);
  if (known === title) return title;
  updateProject(projectId, { name: title });
  shareSessionName(projectId, title);
  return title;
}
