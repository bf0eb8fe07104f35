/*
 * Gathers from the stores what the classification of running work needs: the ids of the open
 * projects, whether a task is active in the page, and how to fetch unfinished runs. Both are read
 * once, at the moment of the call.
 */
import { getSpaceStore } from '#page/foundation/spaces/space-store.ts';
import { hasLiveTaskStream } from '#page/run-engine/chat/task-streams.ts';
import { fetchUnfinishedRuns } from '#page/run-engine/events/run-list.ts';
import { getProjectStore } from '#page/run-engine/projects/project-store.ts';
import { classifyActiveRuns, type ExecutionClass } from './active-runs.ts';

/** Whether closing the window would interrupt anything. */
export function findActiveRuns(signal: AbortSignal): Promise<ExecutionClass> {
  return classifyActiveRuns({
    projectIds: listOpenProjectIds(),
    legacyActive: isTaskActive() || hasLiveTaskStream(),
    signal,
    fetchRuns: fetchUnfinishedRuns,
  });
}

/** Those that lists show, and those that are loaded. */
function listOpenProjectIds(): string[] {
  const listed = getSpaceStore().getProjectsForSpace();
  // A project that is both listed and loaded appears twice.
  return [...listed.map(({ id }) => id), ...Object.keys(getProjectStore().projects)];
}

function isTaskActive(): boolean {
  const chat = getProjectStore().getActiveChatStore()?.getState();
  const status = chat?.tasks[chat.activeTaskId ?? '']?.status;
  // A paused task counts as active; without a chat store or an active task the status is
  // undefined, which gives false.
  return status === 'running' || status === 'pause';
}
