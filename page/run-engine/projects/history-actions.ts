import type { GroupedHistoryProject, SessionHistory } from '#api/cloud.ts';
import { getAuthStore } from '#page/foundation/account/auth-store.ts';
import { cloudGet } from '#page/foundation/requests/cloud.ts';
import { GrowingPause } from '#page/foundation/requests/growing-pause.ts';
import { once } from '#page/foundation/requests/once.ts';
import { at } from '#page/foundation/requests/paths.ts';
import { isNotFound, requireAccepted } from '#page/foundation/requests/service-response.ts';
import type { ChatStore } from '../chat/chat-state.ts';
import { firstTaskOf } from '../chat/transcript/task-records.ts';
import { activeTaskOf } from './chat-actions.ts';
import { loadSessionTasks, showOlderTasks } from './load-session-tasks.ts';
import type { HistoryActions, ProjectStoreApi } from './project-state.ts';
import { messageOf } from './queue-actions.ts';
import { navLeadForHistoryProject, navLeadForTask } from './session-status.ts';

/** The next attempt to load what is missing of a session. */
interface Retry {
  pause: GrowingPause;
  isDue: boolean;
}

export function historyActions(store: ProjectStoreApi): HistoryActions {
  const { getState: get } = store;
  const openings = new Map<string, Promise<void>>();
  /** By session, the last load of older tasks. */
  const olderLoads = new Map<string, Promise<void>>();
  const retries = new WeakMap<ChatStore, Retry>();

  /** Simultaneous callers share one load. */
  function open(projectId: string): Promise<void> {
    return once(openings, projectId, () => fill(projectId));
  }

  async function fill(projectId: string): Promise<void> {
    const chat = get().createChatStore(projectId);
    if (!chat) return;
    const { user_id: userId } = getAuthStore();
    const isWanted = () =>
      getAuthStore().user_id === userId && get().getActiveChatStore(projectId) === chat;
    const before = new Set(Object.keys(chat.getState().tasks));
    let isEmpty = false;

    get().setHistoryLoadingProject(projectId, true);
    get().setHistoryLoadIncomplete(projectId, true);
    try {
      const isComplete = await loadSessionTasks(chat, projectId, {
        queue: (record) => get().addQueuedMessage(projectId, messageOf(record)),
        async history() {
          try {
            const history = await fetchSessionHistory(projectId);
            if (!isWanted()) return null;
            takeHistory(history);
            isEmpty = history.tasks.length === 0;
            return history;
          } catch (error) {
            // The cloud may answer 404 for a session without tasks.
            isEmpty = isNotFound(error);
            if (!isEmpty) console.error(`Failed to load the history of ${projectId}:`, error);
            return null;
          }
        },
      });
      if (!isWanted()) return;
      const { tasks } = chat.getState();
      // No service may have its first message yet, which is shown once the backend answers.
      const first = firstTaskOf(projectId);
      const isNew = isEmpty && (!first || first.taskId in tasks);
      if (Object.keys(tasks).length === 0) get().appendInitChatStore(projectId);
      get().setHistoryLoadIncomplete(projectId, !isComplete && !isNew);
      if (isComplete || isNew) retries.delete(chat);
      else retryLater(projectId, chat);
    } finally {
      get().setHistoryLoadingProject(projectId, false);
    }
    showNewest(projectId, chat, before);
  }

  /** Does nothing if a retry is due already, however many loads have failed. */
  function retryLater(projectId: string, chat: ChatStore): void {
    const retry = retries.get(chat) ?? { pause: new GrowingPause(2000, 30_000), isDue: false };
    if (retry.isDue) return;
    retry.isDue = true;
    retries.set(chat, retry);
    setTimeout(() => {
      retry.isDue = false;
      const isShown = get().activeProjectId === projectId;
      // Don't load a session that the user has left. That happens when they return to it.
      if (!isShown || get().getActiveChatStore(projectId) !== chat) return;
      void open(projectId);
    }, retry.pause.next());
  }

  async function loadOlder(projectId: string, taskIds: string[]): Promise<void> {
    const chat = get().getActiveChatStore(projectId);
    const older = chat?.getState().olderTasks ?? [];
    const wanted = older.filter(({ record }) => taskIds.includes(record.taskId));
    if (!chat || wanted.length === 0 || (await showOlderTasks(chat, projectId, wanted))) return;
    if (get().getActiveChatStore(projectId) !== chat) return;
    get().setHistoryLoadIncomplete(projectId, true);
    retryLater(projectId, chat);
  }

  function takeHistory(history: GroupedHistoryProject): void {
    const { project_id: projectId, tasks = [] } = history;
    const [newest] = tasks;
    if (newest) get().setHistoryId(projectId, String(newest.id));
    get().setProjectNavLead(projectId, navLeadForHistoryProject(history));
  }

  /** A session opens at its end, unless the user was looking at a task already. */
  function showNewest(projectId: string, chat: ChatStore, before: Set<string>): void {
    const { tasks, removeTask } = chat.getState();
    const used = Object.keys(tasks).filter((id) => tasks[id]?.messages.length);
    const newest = used.at(-1);
    // Remove the empty task that the page created when the session still seemed to be new.
    if (newest) for (const id of Object.keys(tasks)) if (!used.includes(id)) removeTask(id);
    const { activeTaskId, setActiveTaskId } = chat.getState();
    const isLookedAt = activeTaskId && before.has(activeTaskId) && used.includes(activeTaskId);
    if (newest && !isLookedAt) setActiveTaskId(newest);
    const task = activeTaskOf(chat);
    if (task) get().setProjectNavLead(projectId, navLeadForTask(task));
  }

  return {
    loadOlderTasks(projectId, taskIds) {
      // One after another, so that no task is loaded twice.
      const before = olderLoads.get(projectId) ?? Promise.resolve();
      const load = before.then(() => loadOlder(projectId, taskIds));
      olderLoads.set(projectId, load);
      return load;
    },
    async hydrateProjectFromCloudHistory(
      projectId,
      { requireActiveSelection = true, onHydrationStarted } = {},
    ) {
      const { getProjectById, getActiveChatStore, historyLoadIncompleteProjectIds } = get();
      const isPending = getProjectById(projectId)?.metadata.remoteHistoryHydrationPending === true;
      const isComplete = !historyLoadIncompleteProjectIds[projectId];
      if (getActiveChatStore(projectId) && isComplete && !isPending) return;
      if (requireActiveSelection && get().activeProjectId !== projectId) return;
      const opening = open(projectId);
      onHydrationStarted?.();
      await opening;
      if (isPending) {
        get().updateProject(projectId, { metadata: { remoteHistoryHydrationPending: false } });
      }
    },
  };
}

export async function fetchSessionHistory(projectId: string): Promise<SessionHistory> {
  const path = at('/api/v1/chat/histories/grouped/{projectId}', { projectId });
  // A refusal must not look like an empty list, which means that the tasks were deleted.
  const history = requireAccepted(await cloudGet(path, { include_tasks: true }));
  return { ...history, project_id: projectId, tasks: history.tasks ?? [] };
}
