import type { ProjectStore } from '../projects/project-state.ts';
import type { ChatTask } from './task/task-types.ts';

/** The part of the project store that runs use. Handed in, because that store imports the chats. */
export type RunProjects = Pick<
  ProjectStore,
  | 'getProjectById'
  | 'updateProject'
  | 'setProjectSpace'
  | 'appendInitChatStore'
  | 'getActiveChatStore'
  | 'setHistoryId'
  | 'getProjectModel'
  | 'setProjectModel'
  | 'getProjectThinkingEffortOverride'
  | 'removeQueuedMessage'
>;

/** Short notices above everything else, drawn by the page's frame. */
export interface RunNotices {
  error(text: string, look?: { description?: string }): unknown;
  warning(text: string): unknown;
}

interface Neighbours {
  projects: { getState(): RunProjects; subscribe(listener: () => void): () => void };
  notices: RunNotices;
}

const connected: Partial<Neighbours> = {};

/** Call this when the page starts, before any run. */
export function connectRuns(neighbours: Partial<Neighbours>): void {
  Object.assign(connected, neighbours);
}

export function getProjects(): RunProjects {
  return projectStore().getState();
}

/** Calls the listener whenever something about any session changes. Returns a function that stops it. */
export function onProjectsChange(listener: () => void): () => void {
  return projectStore().subscribe(listener);
}

function projectStore(): Neighbours['projects'] {
  if (!connected.projects) throw new Error('Runs need the project store: see connectRuns');
  return connected.projects;
}

/** Pairs of id and task, the oldest first. */
export function tasksOfProject(projectId: string): [string, ChatTask][] {
  return Object.entries(getProjects().getActiveChatStore(projectId)?.getState().tasks ?? {});
}

export function getNotices(): RunNotices {
  if (!connected.notices) throw new Error('Runs need a place for notices: see connectRuns');
  return connected.notices;
}
