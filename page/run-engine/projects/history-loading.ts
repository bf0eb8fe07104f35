/*
 * Fills a session's chat with the tasks that the cloud lists for it. Hydration fetches the grouped
 * history and then either rebuilds the session from scratch or, if tasks of another device are
 * pending, merges the absent ones into the open chat. A rebuild takes its tasks from the local
 * cache when that is still current, and otherwise plays them back one by one and saves the result.
 * Two marks in the store steer this: loading keeps a second load out, and incomplete makes a later
 * hydration try again. Since the user can leave or sign out during any wait, the state is checked
 * again afterwards.
 */
import type { StoredHistory } from '#api/cloud.ts';
import { getAuthStore } from '#page/foundation/account/auth-store.ts';
import { cloudGet } from '#page/foundation/requests/cloud.ts';
import { at } from '#page/foundation/requests/paths.ts';
import { isPlaceholderProjectName } from '#page/foundation/spaces/space-names.ts';
import type { ChatStore } from '../chat/chat-state.ts';
import type { ChatTask } from '../chat/task/task-types.ts';
import { resetProjectEventStore } from '../events/index.ts';
import { findCachedHistory, makeCacheEntry } from './cached-history.ts';
import {
  type HistoryLoad,
  historyLoadOf,
  inOrderOfTime,
  polishFromHistory,
} from './history-records.ts';
import { type Journal, type JournalRun, readJournal } from './journal-runs.ts';
import { navLeadForHistoryProject, navLeadForTask } from './nav-lead.ts';
import { activeTaskOf } from './nav-lead-sync.ts';
import { projectCacheKey, writeProjectCache } from './project-cache.ts';
import { metaOf } from './project-model.ts';
import type { HistoryActions, ProjectStoreApi } from './project-state.ts';
import { closeProjectStreams } from './project-streams.ts';

export function historyActions(store: ProjectStoreApi): HistoryActions {
  const { getState: get } = store;

  /** Replaces the session with an empty one. */
  function rebuildProject(load: HistoryLoad, name: string): ChatStore | null {
    const { projectId, historyId } = load;
    const meta = metaOf(projectId);
    // Taken before createProject, which replaces the session: its settings and queued messages are
    // carried over from here.
    const known = get().projects[projectId];
    if (known) {
      console.log(`[ProjectStore] Overwriting existing project ${projectId} for load`);
      // Playbacks that feed the old chat must end before it is replaced. Streams of live runs are
      // kept, since the runs go on.
      closeProjectStreams(known, { keepsLive: true });
      resetProjectEventStore(projectId);
    }
    get().createProject({
      id: projectId,
      name,
      description: 'Loaded from history',
      type: 'replay',
      historyId,
      spaceId: meta?.spaceId ?? known?.spaceId ?? load.spaceId ?? undefined,
      mode: meta?.mode ?? known?.mode,
      workdirMode: meta?.workdirMode ?? known?.workdirMode,
      metadata: { ...known?.metadata, ...meta?.metadata },
      createdAt: meta?.createdAt ?? known?.createdAt,
      updatedAt: meta?.updatedAt ?? known?.updatedAt,
      queuedMessages: known?.queuedMessages,
    });
    get().setActiveProject(projectId);
    get().setHistoryLoadingProject(projectId, true);
    // Set at the start and cleared only after a whole load, so that a load broken off anywhere is
    // done again by the next hydration.
    get().setHistoryLoadIncomplete(projectId, true);
    return get().getActiveChatStore(projectId);
  }

  // Takes the first real name from the cloud, the stored metadata and the open session, in that
  // order. If all are placeholders, the first 50 characters of the question serve instead.
  function nameOf({ projectId, projectName, question }: HistoryLoad): string {
    const names = [projectName, metaOf(projectId)?.name, get().projects[projectId]?.name];
    const given = names.find((name) => !isPlaceholderProjectName(name, projectId));
    return given?.trim() || question.slice(0, 50) || 'Project';
  }

  async function fillProject(load: HistoryLoad, projectName: string, chat: ChatStore) {
    const { projectId, taskIds, latestTaskTime } = load;
    // False for another session, another user and the same session rebuilt: none of them wants these
    // tasks.
    const isShown = () =>
      get().activeProjectId === projectId && get().getActiveChatStore(projectId) === chat;
    const { user_id: userId } = getAuthStore();
    // Without a user or a latest task time there is no key, and the cache is neither read nor
    // written.
    const cacheKey = userId && latestTaskTime ? projectCacheKey(userId, projectId) : null;
    // Read before any playback, and its time is saved with the cache entry. A run that moves on
    // during the load then makes the entry look outdated rather than current.
    const journal = await readJournal(projectId);

    if (cacheKey && latestTaskTime) {
      const cached = await findCachedHistory({ key: cacheKey, projectId, latestTaskTime, journal });
      // Leaving here keeps the incomplete mark from rebuildProject, so the load starts over when
      // the user returns.
      if (!isShown()) return;
      if (cached) {
        for (const id of cached.taskIds) {
          const saved = cached.tasks[id];
          if (saved) chat.getState().hydrateTask(id, saved.taskState);
        }
        console.log(
          `[ProjectStore] Hydrated ${projectId} from cache (${cached.taskIds.length} tasks)`,
        );
        get().setHistoryLoadIncomplete(projectId, false);
        showAfterLoad(projectId, chat, cached.taskIds);
        return;
      }
    }

    const loaded = new Set<string>();
    for (const [index, taskId] of taskIds.entries()) {
      // Tasks are played back in sequence, so a change of session costs at most the rest of the
      // current one.
      if (!isShown()) {
        console.log(`[ProjectStore] Cancelled loading: active project changed from ${projectId}`);
        return;
      }
      console.log(`[ProjectStore] Loading task ${index + 1}/${taskIds.length}: ${taskId}`);
      try {
        await replayTask(load, taskId, chat, journal.runs.get(taskId));
        loaded.add(taskId);
      } catch (error) {
        // A task that fails is skipped and the others still load, but the count below then keeps
        // the session incomplete and out of the cache.
        console.error(`[ProjectStore] Failed to load task ${taskId}:`, error);
      }
    }
    if (loaded.size > 0) {
      // Only a load that came without records needs this second request.
      const records = load.tasks ?? (await fetchTaskRecords(projectId));
      polishFromHistory(
        chat,
        records.filter(({ task_id }) => loaded.has(task_id)),
      );
    }
    if (!isShown()) return;
    showAfterLoad(projectId, chat, taskIds);
    console.log(`[ProjectStore] Completed loading project ${projectId}`);
    // The set is there for repeated ids: for a, a, b two loaded tasks are a whole session. A load
    // of no tasks at all is not counted as whole.
    if (loaded.size === 0 || loaded.size < new Set(taskIds).size) return;
    get().setHistoryLoadIncomplete(projectId, false);
    // Tasks that are still running would be cached half done.
    if (!cacheKey || !latestTaskTime || hasUnfinishedRun(taskIds, journal)) return;
    const entry = makeCacheEntry(chat, {
      serverUpdatedAt: latestTaskTime,
      localCanonicalUpdatedAt: journal.updatedAt,
      taskIds,
      projectName,
    });
    // The cache is optional.
    if (entry && getAuthStore().user_id === userId) {
      await writeProjectCache(cacheKey, entry).catch(() => {});
    }
  }

  /** Tasks that the user started during loading come last and stay in view. */
  function showAfterLoad(projectId: string, chat: ChatStore, loadedIds: string[]): void {
    putFirst(chat, loadedIds);
    const { tasks, setActiveTaskId } = chat.getState();
    // Runs after putFirst, so the tasks that weren't loaded are at the end. With a and b loaded
    // and x, then y begun meanwhile, y is shown. If there are none, the active task stays as it
    // was.
    const begun = Object.keys(tasks).findLast((id) => !loadedIds.includes(id));
    if (begun) setActiveTaskId(begun);
    showLead(projectId, chat);
  }

  function showLead(projectId: string, chat: ChatStore): void {
    const task = activeTaskOf(chat);
    if (task) get().setProjectNavLead(projectId, navLeadForTask(task));
  }

  return {
    async loadProjectFromHistory(load) {
      const { projectId, requireActiveSelection } = load;
      const { activeProjectId, historyLoadingProjectIds } = get();
      // Both this check and the next must come before rebuildProject, which throws away the
      // present chat.
      if (requireActiveSelection && activeProjectId !== projectId) {
        console.log(
          `[ProjectStore] Ignored stale history load for ${projectId}; active selection is ${activeProjectId}`,
        );
        return projectId;
      }
      if (historyLoadingProjectIds[projectId]) {
        console.log(`[ProjectStore] Ignored duplicate in-flight history load for ${projectId}`);
        return projectId;
      }
      const name = nameOf(load);
      const chat = rebuildProject(load, name);
      console.log(
        `[ProjectStore] Loading project ${projectId} with ${load.taskIds.length} tasks (final state, no replay)`,
      );
      try {
        if (chat) await fillProject(load, name, chat);
      } finally {
        // Must happen on failure too, as a mark left behind would make every later load of this
        // session look like a duplicate.
        get().setHistoryLoadingProject(projectId, false);
      }
      return projectId;
    },

    // Adds tasks to the open chat without replacing it. If a playback fails, the error goes to the
    // caller and the pending mark stays, so a later hydration merges again.
    async mergeProjectHistory(projectId, tasks, defaultQuestion = '') {
      const { projects, historyLoadingProjectIds } = get();
      if (!projects[projectId] || historyLoadingProjectIds[projectId]) return;
      get().createChatStore(projectId);
      const chat = get().getActiveChatStore(projectId);
      if (!chat) return;
      const ordered = inOrderOfTime(tasks);
      // Looks through all chats of the session, not just the active one, so that a task held by
      // another chat isn't added twice.
      const isHere = (taskId: string) =>
        get()
          .getAllChatStores(projectId)
          .some(({ chatStore }) => chatStore.getState().tasks[taskId]);
      const missing = ordered.filter(({ task_id }) => !isHere(task_id));

      get().setHistoryLoadingProject(projectId, missing.length > 0);
      try {
        for (const { task_id, question } of missing) {
          const { activeTaskId, replay } = chat.getState();
          await replay(task_id, { question: question || defaultQuestion, delay: 0, projectId });
          // Keep showing the same task.
          const { tasks: held, setActiveTaskId } = chat.getState();
          // Playing a task back can make it the active one, so the earlier choice is restored,
          // provided that task still exists.
          if (activeTaskId && held[activeTaskId]) setActiveTaskId(activeTaskId);
        }
        if (missing.length > 0) {
          // The playbacks appended their tasks at the end. The ids of all the cloud's tasks are
          // passed, so those that were here before are sorted in with the new ones.
          putFirst(
            chat,
            ordered.map(({ task_id }) => task_id),
          );
        }
        // The user has signed out or removed the session.
        if (get().getActiveChatStore(projectId) !== chat) return;
        get().updateProject(projectId, { metadata: { remoteHistoryHydrationPending: false } });
      } finally {
        get().setHistoryLoadingProject(projectId, false);
      }
      showLead(projectId, chat);
    },

    async hydrateProjectFromCloudHistory(
      projectId,
      { requireActiveSelection = true, onHydrationStarted } = {},
    ) {
      const { getProjectById, getActiveChatStore, historyLoadIncompleteProjectIds } = get();
      const isPending = getProjectById(projectId)?.metadata.remoteHistoryHydrationPending === true;
      const isComplete = !historyLoadIncompleteProjectIds[projectId];
      // A session with a chat is left alone unless its last load was broken off or tasks of
      // another device are waiting.
      if (getActiveChatStore(projectId) && isComplete && !isPending) return;
      const { user_id: userId } = getAuthStore();
      try {
        const project = await fetchGroupedProject(projectId);
        // The answer belongs to the user who asked. After a change of user it must not reach the
        // store.
        if (getAuthStore().user_id !== userId) return;
        // The requested id replaces the one in the answer, so that all later steps work on the
        // session that was asked for.
        const load = { ...historyLoadOf(project), projectId, requireActiveSelection };
        if (load.taskIds.length === 0) {
          if (isPending) {
            // A pending session keeps the chat it has; any other gets an empty task to begin with.
            get().updateProject(projectId, { metadata: { remoteHistoryHydrationPending: false } });
          } else get().appendInitChatStore(projectId);
          return;
        }
        // Gives the session a status from the cloud's record while its tasks are still coming;
        // showLead replaces it later.
        get().setProjectNavLead(projectId, navLeadForHistoryProject(project));
        // Not awaited yet: the call has already run up to its first wait, so a rebuilt session has
        // its new chat when onHydrationStarted is called.
        const loading = isPending
          ? get().mergeProjectHistory(projectId, project.tasks, load.question)
          : get().loadProjectFromHistory(load);
        onHydrationStarted?.();
        await loading;
      } catch (error) {
        console.error(`Failed to load Project ${projectId} from history:`, error);
        const isHere = get().projects[projectId] !== undefined;
        // Leaves the user with an empty task to work in rather than a session without a chat.
        if (isHere && !getActiveChatStore(projectId)) get().appendInitChatStore(projectId);
        // There may be tasks to load, unless the cloud says that there are none.
        const isUnknown = (error as { status?: number } | null)?.status === 404;
        if (isHere && !isUnknown) get().setHistoryLoadIncomplete(projectId, true);
      }
    },
  };
}

function fetchGroupedProject(projectId: string) {
  const path = at('/api/v1/chat/histories/grouped/{projectId}', { projectId });
  return cloudGet(path, { include_tasks: true });
}

async function fetchTaskRecords(projectId: string): Promise<StoredHistory[]> {
  try {
    return (await fetchGroupedProject(projectId)).tasks ?? [];
  } catch (error) {
    console.warn('[ProjectStore] Failed to polish history subtask statuses:', error);
    // Polishing is optional: without records the tasks keep the state that their playback gave
    // them.
    return [];
  }
}

/** Uses this computer's journal if it has the run, else the cloud. */
async function replayTask(
  { projectId, question, taskQuestions, tasks }: HistoryLoad,
  taskId: string,
  chat: ChatStore,
  run: JournalRun | undefined,
): Promise<void> {
  const { replay, updateTask } = chat.getState();
  const historyId = tasks?.find(({ task_id }) => task_id === taskId)?.id;
  // The promise is kept and awaited further down, so that the run's status can be written while
  // the playback is still going.
  const replayed = replay(taskId, {
    question: taskQuestions?.[taskId] || question,
    delay: 0,
    projectId,
    ...(run && {
      source: 'local_durable',
      detachAfterCatchUp: run.status !== undefined && !run.isFinished,
      ...(historyId !== undefined && { historyId: String(historyId) }),
    }),
  });
  if (!run) return replayed;
  const { status: durableRunStatus, elapsedMs: elapsed } = run;
  const hasTime = elapsed !== undefined;
  const isRunning = durableRunStatus === 'running';
  // For a running task the clock goes on from the time already spent, counted from now.
  updateTask(taskId, {
    durableRunStatus,
    ...(isRunning && hasTime && { elapsed, taskTime: Date.now() }),
  });
  await replayed;
  updateTask(taskId, ({ status }: ChatTask) => {
    // The journal has the last word on a finished run: its total time is set, and a taskTime of 0
    // stops the clock.
    if (run.isFinished) return { durableRunStatus, ...(hasTime && { elapsed, taskTime: 0 }) };
    // It may have ended since the journal was read.
    return status === 'finished' ? {} : { durableRunStatus };
  });
}

function hasUnfinishedRun(taskIds: string[], { runs }: Journal): boolean {
  // Tasks without a run in the journal give undefined and don't count as unfinished.
  return taskIds.some((id) => runs.get(id)?.isFinished === false);
}

/** Puts these tasks first, in this order. */
function putFirst(chat: ChatStore, taskIds: string[]): void {
  const { tasks } = chat.getState();
  const present = Object.keys(tasks);
  // The set keeps the first place of each id. Loaded a, b, c and present a, x, b give a, b, c, x,
  // and the filter drops c if the chat doesn't hold it.
  const ordered = [...new Set([...taskIds, ...present])].filter((id) => tasks[id]);
  // Without a change of order the state isn't replaced, which spares its subscribers an update.
  if (ordered.every((id, index) => id === present[index])) return;
  chat.setState({
    tasks: Object.fromEntries(ordered.map((id) => [id, tasks[id]])) as typeof tasks,
  });
}
