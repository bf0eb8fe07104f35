/*
 * Decides whether a session's cached tasks can stand in for replaying its history, and makes the
 * entries to be cached. Reading checks the entry against the cloud's newest task time and the
 * journal; a stale or incomplete entry is discarded, and the caller gets `undefined`. Writing
 * refuses tasks that are absent or have no messages.
 */
import type { ChatStore } from '../chat/chat-state.ts';
import { isCachedTaskIncomplete } from '../chat/task/run-status.ts';
import type { Journal } from './journal-runs.ts';
import { discardProjectCache, type ProjectCacheEntry, readProjectCache } from './project-cache.ts';

interface CacheRequest {
  key: string;
  projectId: string;
  /** When the cloud's newest task changed, in epoch milliseconds. */
  latestTaskTime: number;
  journal: Journal;
}

/** Returns the cached tasks if nothing has changed since. */
export async function findCachedHistory({
  key,
  projectId,
  latestTaskTime,
  journal,
}: CacheRequest): Promise<ProjectCacheEntry | undefined> {
  try {
    const entry = await readProjectCache(key);
    if (!entry) return undefined;
    const { serverUpdatedAt, localCanonicalUpdatedAt } = entry;
    // The two times are compared differently. Against a stored cloud time of 1000, 1001 is stale
    // and 1000 isn't, while any difference from the journal's time, even an earlier one, discards
    // the entry.
    if (
      serverUpdatedAt === null ||
      latestTaskTime > serverUpdatedAt ||
      localCanonicalUpdatedAt !== journal.updatedAt
    ) {
      await discardProjectCache(key);
      console.log(
        `[ProjectStore] Discarded stale cache for ${projectId}; replaying latest history`,
      );
      return undefined;
    }
    if (isCacheIncomplete(entry, journal)) {
      await discardProjectCache(key);
      console.warn(
        `[ProjectStore] Discarded incomplete cache for ${projectId}; replaying canonical history`,
      );
      return undefined;
    }
    return entry;
  } catch (error) {
    // A failed read or discard counts as no cache, so callers needn't handle an error.
    console.warn('[ProjectStore] Cache rehydrate failed, falling back to replay:', error);
    return undefined;
  }
}

function isCacheIncomplete({ taskIds, tasks }: ProjectCacheEntry, { runs }: Journal): boolean {
  // An empty list needs its own check, since `some` would find nothing wrong with it.
  return (
    taskIds.length === 0 ||
    taskIds.some((id) => isCachedTaskIncomplete(tasks[id]?.taskState, runs.get(id)?.status))
  );
}

/** Returns null if a task is incomplete, so that half a session never passes for the whole. */
export function makeCacheEntry(
  chat: ChatStore,
  entry: Omit<ProjectCacheEntry, 'tasks'>,
): ProjectCacheEntry | null {
  const tasks: ProjectCacheEntry['tasks'] = {};
  for (const id of entry.taskIds) {
    const task = chat.getState().tasks[id];
    if (!task) return null;
    if (task.messages.length === 0) {
      console.warn(`[ProjectStore] Skipping incomplete cache snapshot for task ${id}`);
      return null;
    }
    // The copy keeps later changes in the chat out of the entry. Cloning throws on values such as
    // functions.
    try {
      tasks[id] = { taskState: structuredClone(task) };
    } catch (error) {
      console.warn(`[ProjectStore] Failed to serialize task ${id} for cache:`, error);
      return null;
    }
  }
  return { ...entry, tasks };
}
