import { useStore } from 'zustand';
import { createStore } from 'zustand/vanilla';
import { registerUserCache } from '#page/foundation/account/clear-user-data.ts';
import { registerRuntimeProjects } from '#page/foundation/spaces/runtime-projects.ts';
import type { SpaceState } from '#page/foundation/spaces/space-state.ts';
import { spaceStore } from '#page/foundation/spaces/space-store.ts';
import type { ChatState } from '../chat/chat-state.ts';
import { createChatStore } from '../chat/chat-store.ts';
import { disposeProjectEventStore } from '../events/index.ts';
import { forgetFollowUps } from '../follow-up-requests.ts';
import { projectChatActions } from './chat-actions.ts';
import { closeProjectStreams } from './close-project-streams.ts';
import { followChatsForNavLeads, navLeadActions } from './follow-session-status.ts';
import { historyActions } from './history-actions.ts';
import { followOtherTabs } from './other-tabs.ts';
import { projectActions } from './project-actions.ts';
import { NO_SESSIONS, type ProjectStore, type ProjectStoreApi } from './project-state.ts';
import { queueActions } from './queue-actions.ts';
import { forgetRecentChoices } from './save-setting.ts';
import { navLeadForHistoryProject } from './session-status.ts';
import { settingActions } from './setting-actions.ts';
import { createUnopenedSessions } from './unopened-sessions.ts';

/**
 * The sessions of this page, with their running tasks and waiting messages. They live as long as the page;
 * names and settings are kept in the Space store, tasks in the cloud's history and in the journal of this
 * computer's backend.
 */
export const projectStore: ProjectStoreApi = createStore<ProjectStore>()((_set, _get, store) => ({
  ...NO_SESSIONS,
  ...projectActions(store),
  ...projectChatActions(store),
  ...queueActions(store),
  ...settingActions(store),
  ...navLeadActions(store),
  ...historyActions(store),
}));

export const getProjectStore = projectStore.getState;

/** Select only what is shown, because the store changes often while agents work. */
export function useProjectStore<Selected>(select: (state: ProjectStore) => Selected): Selected {
  return useStore(projectStore, select);
}

const NO_CHAT = createChatStore();

/** Selects from the chat that the workspace shows, or from null if there is none. */
export function useActiveChat<Selected>(select: (chat: ChatState | null) => Selected): Selected {
  const chat = useProjectStore((state) => state.getActiveChatStore());
  return useStore(chat ?? NO_CHAT, (state) => select(chat && state));
}

/** Call once when the page starts. Connects the sessions to accounts and Spaces. */
export function startProjects(): void {
  followChatsForNavLeads(projectStore);
  spaceStore.subscribe(closeSessionOfOtherSpace);
  followOtherTabs(projectStore);
  const watchUnopened = createUnopenedSessions(projectStore);
  registerUserCache(forgetSessions);
  registerRuntimeProjects({
    ...getProjectStore(),
    listProjects: () => Object.values(getProjectStore().projects),
    shownProjectId: () => getProjectStore().activeProjectId,
    showHistoryStatus(history) {
      getProjectStore().setProjectNavLeads(
        Object.fromEntries(
          history.map((project) => [project.project_id, navLeadForHistoryProject(project)]),
        ),
      );
      // If the newest task has failed, nothing is at work: an older one that was stopped stays ongoing.
      const unfinished = history.filter(
        (project) => project.total_ongoing_tasks > 0 && !project.latest_task_failed,
      );
      watchUnopened(unfinished.map(({ project_id }) => project_id));
    },
  });
}

/** Otherwise, what the user writes next would go to a session of the Space that they have left. */
function closeSessionOfOtherSpace(now: SpaceState, before: SpaceState): void {
  const { activeSpaceId } = now;
  // The page has just started, so the user hasn't left any Space.
  if (activeSpaceId === before.activeSpaceId || !before.activeSpaceId) return;
  const { activeProjectId, getProjectById, setActiveProject } = getProjectStore();
  if (activeProjectId && getProjectById(activeProjectId)?.spaceId !== activeSpaceId) {
    setActiveProject(null);
  }
}

/** Forgets the last user's sessions, so that the next one doesn't see them. */
function forgetSessions(): void {
  const projects = Object.values(getProjectStore().projects);
  forgetRecentChoices();
  forgetFollowUps();
  for (const project of projects) closeProjectStreams(project);
  projectStore.setState(NO_SESSIONS);
  for (const { id } of projects) disposeProjectEventStore(id);
}
