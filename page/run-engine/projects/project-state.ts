import type { StoreApi } from 'zustand/vanilla';
import type { CloudProject } from '#api/cloud.ts';
import type { ChatStore } from '../chat/chat-state.ts';
import type { ModelSelection } from '../models/model-selection.ts';
import type { ThinkingEffort } from '../models/thinking-effort.ts';
import type { ProjectRuntime, QueuedMessage } from './project-types.ts';
import type { NavLead } from './session-status.ts';

export interface ProjectState {
  /** The session that the workspace shows. */
  activeProjectId: string | null;
  /** Every session that was opened here or listed by the cloud. */
  projects: Record<string, ProjectRuntime>;
  navLeadByProjectId: Record<string, NavLead>;
  historyLoadingProjectIds: Record<string, true>;
  /** Sessions whose tasks haven't all arrived yet. */
  historyLoadIncompleteProjectIds: Record<string, true>;
  /** Chosen before the session exists. */
  composerThinkingEffort?: ThinkingEffort;
}

export interface ProjectStore
  extends ProjectState,
    ProjectActions,
    ProjectChatActions,
    QueueActions,
    SettingActions,
    NavLeadActions,
    HistoryActions {}

export type ProjectStoreApi = StoreApi<ProjectStore>;

export interface ProjectActions {
  /** Returns the session's id. Replaces a session with the same id. */
  createProject(project: NewProject): string;
  /** Also loads a session that so far only its Space's list knew. */
  setActiveProject(projectId: string | null): void;
  setProjectSpace(projectId: string, spaceId: string): void;
  /** Also changes a session that only its Space's list knows. Merges `metadata` key by key. */
  updateProject(projectId: string, change: ProjectChange): void;
  upsertProjectsFromServer(records: CloudProject[]): void;
  /** Removes sessions that the page created by itself and nobody used. */
  cleanupAutoCreatedEmptyProjects(): void;
  /** Doesn't stop the session's runs: ask the backend to do so first. */
  removeProject(projectId: string): void;

  /** Includes what the Space's list knows; returns the same record until either changes. */
  getProjectById(projectId: string | null | undefined): ProjectRuntime | null;

  /** The id of the session's record in the cloud's chat history. */
  setHistoryId(projectId: string, historyId: string): void;
  setHistoryLoadingProject(projectId: string, isLoading: boolean): void;
  setHistoryLoadIncomplete(projectId: string, isIncomplete: boolean): void;
}

interface NewProject extends Partial<Omit<ProjectRuntime, 'chat' | 'queuedMessages'>> {
  name: string;
  historyId?: string;
  /** Whether the workspace shows it at once; true by default. */
  setActive?: boolean;
}

export type ProjectChange = Partial<
  Pick<ProjectRuntime, 'name' | 'description' | 'spaceId' | 'mode' | 'workdirMode' | 'metadata'>
>;

export interface ProjectChatActions {
  /** Finds or creates the session's chat. */
  createChatStore(projectId: string): ChatStore | null;
  /** Finds or creates the task in the session's chat and shows it. */
  appendInitChatStore(
    projectId: string,
    taskId?: string,
  ): { taskId: string; chatStore: ChatStore } | null;
  /** By default that of the session that the workspace shows. */
  getActiveChatStore(projectId?: string | null): ChatStore | null;
}

/** Messages that wait until the session's running task ends. */
export interface QueueActions {
  /** Adds a message, unless it is here already or was sent from here. */
  addQueuedMessage(projectId: string, message: QueuedMessage): void;
  /** If a sender had claimed the message, it counts as sent and never comes back. */
  removeQueuedMessage(projectId: string, taskId: string): void;
  /** Updates the queue from the backend's copies. Never fails. */
  reconcileQueuedMessages(projectId: string): Promise<void>;
  /**
   * Claims the message. Send it only if this returns true: otherwise another sender has it, or it is
   * gone.
   */
  markQueuedMessageAsProcessing(projectId: string, taskId: string): boolean;
  /** False releases a claimed message that could not be sent. */
  setQueuedMessageProcessing(projectId: string, taskId: string, isProcessing: boolean): void;
  prioritizeQueuedMessage(projectId: string, taskId: string): void;
}

/** Kept in the session's record in the cloud. */
export interface SettingActions {
  /** Holds on this page even if the cloud can't save it. */
  setProjectModel(projectId: string, selection: ModelSelection): void;
  getProjectModel(projectId?: string | null): ModelSelection | null;
  /** Shows the choice at once, and reverts it if it can't be saved and no newer one was made. */
  setProjectThinkingEffort(projectId: string, effort?: ThinkingEffort | null): void;
  /** The user's choice for the session, if any. */
  getProjectThinkingEffortOverride(projectId?: string | null): ThinkingEffort | undefined;
  setComposerThinkingEffort(effort?: ThinkingEffort | null): void;
}

export interface NavLeadActions {
  setProjectNavLead(projectId: string, lead: NavLead): void;
  /** Takes them from the history, except for open chats, which know better. */
  setProjectNavLeads(leads: Record<string, NavLead>): void;
}

export interface HistoryActions {
  /** Fetches what the session that the user is looking at still lacks. Never fails. */
  hydrateProjectFromCloudHistory(projectId: string, options?: HydrationOptions): Promise<void>;
  /** Loads those of the tasks that so far are only listed in the session's chat. Never fails. */
  loadOlderTasks(projectId: string, taskIds: string[]): Promise<void>;
}

interface HydrationOptions {
  /** True by default. */
  requireActiveSelection?: boolean;
  /** Called once the session exists and its tasks are on their way. */
  onHydrationStarted?: () => void;
}

export const NO_SESSIONS: ProjectState = {
  activeProjectId: null,
  projects: {},
  navLeadByProjectId: {},
  historyLoadingProjectIds: {},
  historyLoadIncompleteProjectIds: {},
  composerThinkingEffort: undefined,
};

/** Like `getProjectById`, but logs a warning, with the purpose, when the session doesn't exist. */
export function findProject(
  store: ProjectStoreApi,
  projectId: string,
  purpose = '',
): ProjectRuntime | null {
  const project = store.getState().getProjectById(projectId);
  if (!project) console.warn(`Project ${projectId} not found${purpose}`);
  return project;
}

export function changeProject(
  store: ProjectStoreApi,
  project: ProjectRuntime,
  change: Partial<ProjectRuntime>,
): ProjectRuntime {
  const changed = { ...project, updatedAt: Date.now(), ...change };
  store.setState(({ projects }) => ({ projects: { ...projects, [project.id]: changed } }));
  return changed;
}

/** Returns the same record if the id isn't in it, so that no listener is called. */
export function without<Value>(record: Record<string, Value>, id: string): Record<string, Value> {
  if (!Object.hasOwn(record, id)) return record;
  const { [id]: _removed, ...others } = record;
  return others;
}
