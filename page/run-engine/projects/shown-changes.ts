import { forgetUnsent } from '#page/foundation/requests/outbox.ts';
import { changeHistory } from '#page/foundation/spaces/grouped-history.ts';
import { getSpaceStore } from '#page/foundation/spaces/space-store.ts';
import { getPageTabStore } from '#page/foundation/tabs/page-tab-store.ts';
import type { WorkspaceTab } from '#page/foundation/tabs/workspace-tab.ts';
import { runProjectionStore } from '../events/index.ts';
import type { ProjectStoreApi } from './project-state.ts';

// These update the page after the cloud has accepted a change, whichever tab asked for it.

export function showSessionName(store: ProjectStoreApi, projectId: string, name: string): void {
  store.getState().updateProject(projectId, { name });
  void changeHistory((sessions) =>
    sessions.map((session) =>
      session.project_id === projectId ? { ...session, project_name: name } : session,
    ),
  );
}

const SESSION_TABS: WorkspaceTab[] = ['project', 'new-project', 'runs', 'files'];

export function forgetSession({ getState: get }: ProjectStoreApi, projectId: string): void {
  // Leave the session before it is removed, or the screen would open another one in its place.
  const { activeWorkspaceTab: tab, showWorkspaceStart } = getPageTabStore();
  if (get().activeProjectId === projectId && SESSION_TABS.includes(tab)) showWorkspaceStart();
  if (get().projects[projectId]) get().removeProject(projectId);
  // A session that was never opened here is only in the Space's list.
  getSpaceStore().removeProjectMeta(projectId);
  void changeHistory((sessions) => sessions.filter(({ project_id }) => project_id !== projectId));
  forgetUnsent(projectId);
}

export function forgetSpace(store: ProjectStoreApi, spaceId: string): void {
  const sessions = Object.values(store.getState().projects).filter(
    (one) => one.spaceId === spaceId,
  );
  getSpaceStore().deleteSpace(spaceId);
  for (const { id } of sessions) store.getState().removeProject(id);
  void changeHistory((all) => all.filter(({ space_id }) => space_id !== spaceId));
}

interface Place {
  projectId: string;
  taskId: string;
}

export function forgetTask(store: ProjectStoreApi, { projectId, taskId }: Place): void {
  const { getState: get } = store;
  const queue = get().projects[projectId]?.queuedMessages ?? [];
  if (queue.some(({ task_id }) => task_id === taskId)) {
    get().removeQueuedMessage(projectId, taskId);
  }
  void changeHistory((sessions) =>
    sessions.flatMap((session) => {
      if (session.project_id !== projectId) return session;
      const tasks = session.tasks.filter(({ task_id }) => task_id !== taskId);
      if (tasks.length === session.tasks.length) return session;
      const total_tokens = tasks.reduce((sum, { tokens }) => sum + (tokens || 0), 0);
      return tasks.length > 0 ? { ...session, tasks, task_count: tasks.length, total_tokens } : [];
    }),
  );
  // If it was interrupted, it must not be offered for resuming any more.
  runProjectionStore.expectStatus(projectId, taskId, 'cancelled');
  hideTask(store, { projectId, taskId });
}

export function hideTask({ getState: get }: ProjectStoreApi, { projectId, taskId }: Place): void {
  const store = get().getActiveChatStore(projectId);
  store?.setState(({ olderTasks }) => ({
    olderTasks: olderTasks.filter(({ record }) => record.taskId !== taskId),
  }));
  const chat = store?.getState();
  if (!chat?.tasks[taskId]) return;
  chat.removeTask(taskId);
  if (chat.activeTaskId !== taskId) return;
  const last = Object.keys(chat.tasks).findLast((id) => id !== taskId);
  if (last) chat.setActiveTaskId(last);
  // Without a task there would be no composer.
  else chat.create();
}
