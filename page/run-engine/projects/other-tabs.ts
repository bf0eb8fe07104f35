import { isPlaceholderSpace } from '#page/foundation/spaces/listed-spaces.ts';
import { onSharedChange } from '#page/foundation/spaces/shared-changes.ts';
import { getSpaceStore } from '#page/foundation/spaces/space-store.ts';
import { openRecorded, showTask } from '../chat/task/recorded-tasks.ts';
import {
  onTaskDeleted,
  onTaskRecord,
  prepareTaskRecords,
} from '../chat/transcript/task-records.ts';
import { runEventIngressRegistry } from '../events/index.ts';
import { reportRun } from '../reports.ts';
import type { ProjectStoreApi } from './project-state.ts';
import { messageOf } from './queue-actions.ts';
import { withRecentChoices } from './save-setting.ts';
import {
  forgetSession,
  forgetSpace,
  forgetTask,
  hideTask,
  showSessionName,
} from './shown-changes.ts';

/** Older tasks aren't news. They are loaded with their session. */
const NEW_MS = 60_000;

/** Gets the sessions that were begun or renamed in another tab from the cloud's list. */
function listSessions(): void {
  const { activeSpaceId, syncProjectsAnew } = getSpaceStore();
  if (activeSpaceId) void syncProjectsAnew(activeSpaceId);
}

/** Shows what the user does to an open session in another tab. */
export function followOtherTabs(store: ProjectStoreApi): void {
  const { getState: get } = store;
  prepareTaskRecords();
  onTaskRecord((record, isForeign) => {
    const { taskId, projectId, createdAt, isWaiting, done, notice } = record;
    const project = get().projects[projectId];
    const queued = project?.queuedMessages.find(({ task_id }) => task_id === taskId);
    if (!isForeign) {
      // This tab has begun the task, so its message doesn't wait any more. If a sender has claimed
      // the message, the sender removes it.
      if (queued && !queued.processing && !isWaiting) get().removeQueuedMessage(projectId, taskId);
      return;
    }
    if (!project) {
      listSessions();
      return;
    }
    if (isWaiting) {
      // Its sender is about to tell the backend, or could not begin the task.
      hideTask(store, record);
      get().addQueuedMessage(projectId, messageOf(record));
      return;
    }
    if (queued) {
      get().markQueuedMessageAsProcessing(projectId, taskId);
      get().removeQueuedMessage(projectId, taskId);
    }
    const chat = get().getActiveChatStore(projectId);
    const shown = chat?.getState().tasks[taskId];
    // The run of an interrupted task isn't followed. Find out whether the other tab has resumed it.
    if (shown?.durableRunStatus === 'interrupted' && !record.resumeRequestId) {
      runEventIngressRegistry.reconcileProject(projectId).catch(() => {});
    }
    const isNew = Date.now() - createdAt < NEW_MS && !done?.includes('end') && !notice;
    if (!chat || !isNew || shown) return;
    showTask(openRecorded(chat, record));
    chat.getState().setActiveTaskId(taskId);
    runEventIngressRegistry.ensureLocal(projectId, taskId, { reconnect: true });
  });

  onTaskDeleted((task) => forgetTask(store, task));
  onSharedChange((change) => {
    switch (change.kind) {
      case 'space-changed': {
        const { getSpaceById, upsertSpaces } = getSpaceStore();
        const isNew = !getSpaceById(change.space.id);
        // A new Space without sessions is added once it has its first one.
        if (!isNew || !isPlaceholderSpace(change.space)) upsertSpaces([change.space]);
        return;
      }
      case 'session-created':
        getSpaceStore().upsertSpaces([change.space]);
        return void getSpaceStore().syncProjectsAnew(change.space.id);
      case 'space-deleted': {
        const projectIds = Object.keys(getSpaceStore().projectsBySpaceId[change.spaceId] ?? {});
        void reportRun('sessionsDeletedElsewhere', { projectIds });
        void reportRun('spaceDeletedElsewhere', { spaceId: change.spaceId });
        // Whoever is in one of them goes on at the start page, not in a session of the next Space.
        const shown = projectIds.find((id) => id === get().activeProjectId);
        if (shown) forgetSession(store, shown);
        return forgetSpace(store, change.spaceId);
      }
      case 'session-renamed':
        if (!get().projects[change.projectId]) return listSessions();
        return showSessionName(store, change.projectId, change.name);
      case 'session-set': {
        const { projectId, time } = change;
        const chosen = { ...get().getProjectById(projectId)?.metadata, ...change.metadata };
        const metadata = withRecentChoices(projectId, chosen, time);
        return get().updateProject(projectId, { metadata });
      }
      case 'session-deleted':
        void reportRun('sessionsDeletedElsewhere', { projectIds: [change.projectId] });
        return forgetSession(store, change.projectId);
    }
  });
}
