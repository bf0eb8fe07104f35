import type { SessionMode } from '#api/backend.ts';
import { resolveSessionMode } from '#page/run-engine/control/index.ts';
import { useProjectStore } from '#page/run-engine/projects/index.ts';
import { useActiveTask } from './use-active-task.ts';

/** The mode chosen for the session, or else the one its shown task runs in. Null if unknown. */
export function useSessionMode(projectId: string | null): SessionMode | null {
  const chosen = useProjectStore((state) => state.getProjectById(projectId)?.mode);
  const shown = useActiveTask((task) => resolveSessionMode(task, null));
  return chosen ?? shown;
}
