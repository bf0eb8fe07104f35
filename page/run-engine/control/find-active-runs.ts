import { resolveLocalBaseUrl } from '#page/foundation/requests/connection.ts';
import { getSpaceStore } from '#page/foundation/spaces/space-store.ts';
import { taskStreams } from '../chat/stream/task-streams.ts';
import { fetchUnfinishedRuns, runProjectionStore } from '../events/index.ts';
import { getProjectStore } from '../projects/project-store.ts';
import { classifyActiveRuns, type ExecutionClass } from './active-runs.ts';

/** What would be interrupted if the user left now: in all sessions, and whichever tab began it. */
export async function findActiveRuns(signal: AbortSignal): Promise<ExecutionClass> {
  // The backend hasn't started yet, and neither has any work.
  if (!(await resolveLocalBaseUrl())) return 'idle';
  const { projects } = getProjectStore();
  const openedIds = Object.keys(projects).filter((id) => projects[id]?.chat);
  // Tasks in the backend's journal go on without this page, so the backend is asked about them.
  const isInJournal = (taskId: string) =>
    openedIds.some((projectId) => runProjectionStore.getRun(projectId, taskId));
  return classifyActiveRuns({
    openedIds,
    listedIds: getSpaceStore()
      .getProjectsForSpace()
      .map(({ id }) => id),
    legacyActive: [...activeTaskIds(), ...streamedTaskIds()].some((id) => !isInJournal(id)),
    signal,
    fetchRuns: fetchUnfinishedRuns,
  });
}

function activeTaskIds(): string[] {
  const { activeTaskId, tasks } = getProjectStore().getActiveChatStore()?.getState() ?? {};
  const { type, status } = tasks?.[activeTaskId ?? ''] ?? {};
  return activeTaskId && !type && (status === 'running' || status === 'pause')
    ? [activeTaskId]
    : [];
}

function streamedTaskIds(): string[] {
  return [...taskStreams].flatMap(([id, { isPlayback }]) => (isPlayback ? [] : id));
}
