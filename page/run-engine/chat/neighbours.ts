import type { SessionMode } from '#api/backend.ts';
import type { ThinkingEffort } from '../models/thinking-effort.ts';
import type { ModelSelection, ProjectRuntime } from '../projects/project-types.ts';
import type { ChatStore } from './chat-state.ts';
import type { ChatTask } from './task/task-types.ts';

/** The part of the project store that runs use. Handed in, because that store imports the chats. */
export interface RunProjects {
  getProjectById(projectId: string): ProjectRuntime | null;
  updateProject(projectId: string, change: { name?: string; mode?: SessionMode }): void;
  setProjectSpace(projectId: string, spaceId: string): void;

  /** Finds or creates the task in the project's chat and shows it. */
  appendInitChatStore(
    projectId: string,
    taskId?: string,
  ): { taskId: string; chatStore: ChatStore } | null;
  getActiveChatStore(projectId: string): ChatStore | null;

  setHistoryId(projectId: string, historyId: string): void;
  getProjectModel(projectId: string): ModelSelection | null;
  setProjectModel(projectId: string, selection: ModelSelection): void;
  getProjectThinkingEffortOverride(projectId: string): ThinkingEffort | undefined;
  removeQueuedMessage(projectId: string, taskId: string): unknown;
}

/** Short notices above everything else, drawn by the page's frame. */
export interface RunNotices {
  error(text: string, look?: { description?: string }): unknown;
  warning(text: string): unknown;
}

interface Neighbours {
  projects: { getState(): RunProjects };
  notices: RunNotices;
}

const connected: Partial<Neighbours> = {};

/** Call this when the page starts, before any run. */
export function connectRuns(neighbours: Partial<Neighbours>): void {
  Object.assign(connected, neighbours);
}

export function getProjects(): RunProjects {
  if (!connected.projects) throw new Error('Runs need the project store: see connectRuns');
  return connected.projects.getState();
}

/** Pairs of id and task, the oldest first. */
export function tasksOfProject(projectId: string): [string, ChatTask][] {
  return Object.entries(getProjects().getActiveChatStore(projectId)?.getState().tasks ?? {});
}

export function getNotices(): RunNotices {
  if (!connected.notices) throw new Error('Runs need a place for notices: see connectRuns');
  return connected.notices;
}
