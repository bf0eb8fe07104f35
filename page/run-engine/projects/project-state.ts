import type { StoreApi } from 'zustand/vanilla';
import { spaceStore } from '#page/foundation/spaces/space-store.ts';
import type { ThinkingEffort } from '../vocabulary.ts';
import type { HistoryActions } from './history-loading.ts';
import type { QueueActions } from './message-queue.ts';
import type { NavLead } from './nav-lead.ts';
import type { NavLeadActions } from './nav-lead-sync.ts';
import type { ProjectActions } from './project-actions.ts';
import type { ProjectChatActions } from './project-chats.ts';
import type { ModelActions } from './project-model.ts';
import { toProjectMetaFromRuntime } from './project-records.ts';
import type { ProjectRuntime } from './project-types.ts';
import type { ThinkingEffortActions } from './thinking-effort.ts';

export interface ProjectState {
  /** The session that the workspace shows. */
  activeProjectId: string | null;
  /** Every session that was opened or that the cloud listed. */
  projects: Record<string, ProjectRuntime>;
  navLeadByProjectId: Record<string, NavLead>;
  historyLoadingProjectIds: Record<string, true>;
  /** Their tasks are not all here yet. */
  historyLoadIncompleteProjectIds: Record<string, true>;
  /** Chosen before there is a session. */
  composerThinkingEffort?: ThinkingEffort;
}

export interface ProjectStore
  extends ProjectState,
    ProjectActions,
    ProjectChatActions,
    QueueActions,
    ModelActions,
    ThinkingEffortActions,
    NavLeadActions,
    HistoryActions {}

export type ProjectStoreApi = StoreApi<ProjectStore>;

export const NO_SESSIONS: ProjectState = {
  activeProjectId: null,
  projects: {},
  navLeadByProjectId: {},
  historyLoadingProjectIds: {},
  historyLoadIncompleteProjectIds: {},
  composerThinkingEffort: undefined,
};

/** The session, or a warning that tells what it was wanted for. */
export function findProject(
  store: ProjectStoreApi,
  projectId: string,
  purpose = '',
): ProjectRuntime | undefined {
  const project = store.getState().projects[projectId];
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

/** Lists read the Spaces, not the sessions that are open. */
export function syncProjectMeta(project: ProjectRuntime): void {
  const meta = toProjectMetaFromRuntime(project);
  if (meta) spaceStore.getState().upsertProjectMetas([meta]);
}

/** The same record when the id is not in it, so that nobody is told of a change. */
export function without<Value>(record: Record<string, Value>, id: string): Record<string, Value> {
  if (!Object.hasOwn(record, id)) return record;
  const { [id]: _removed, ...others } = record;
  return others;
}
