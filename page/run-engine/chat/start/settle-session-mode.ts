import type { SessionMode } from '#api/backend.ts';
import { spaceStore } from '#page/foundation/spaces/space-store.ts';
import { getProjects } from '../neighbours.ts';

/** A session without a mode adopts that of its first task. */
export function settleSessionMode(
  projectId: string | undefined,
  wanted: SessionMode | undefined,
): SessionMode {
  const project = projectId ? getProjects().getProjectById(projectId) : null;
  const mode = wanted ?? project?.mode ?? 'single-agent';
  if (projectId && !project?.mode) spaceStore.getState().updateProjectMeta(projectId, { mode });
  return mode;
}
