import type { SessionMode } from '#api/backend.ts';
import { getProjects } from '../neighbours.ts';

/** A session without a mode adopts that of its first task. */
export function settleSessionMode(projectId: string, wanted: SessionMode | undefined): SessionMode {
  const { getProjectById, updateProject } = getProjects();
  const settled = getProjectById(projectId)?.mode;
  const mode = wanted ?? settled ?? 'single-agent';
  if (!settled) updateProject(projectId, { mode });
  return mode;
}
