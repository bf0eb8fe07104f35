import type { SessionMode, WorkdirMode } from '#api/backend.ts';
import type { CloudProject, GroupedHistoryProject } from '#api/cloud.ts';

/** What the Spaces ask of the store that runs their sessions. */
export interface RuntimeProjects {
  listProjects(): { id: string; spaceId?: string }[];
  createProject(project: NewRuntimeProject): void;
  setProjectSpace(projectId: string, spaceId: string): void;
  /** After each sync of a Space, with the sessions that aren't archived. */
  upsertProjectsFromServer(projects: CloudProject[]): void;
  /** For the status icons of sessions that aren't open. */
  showHistoryStatus(history: GroupedHistoryProject[]): void;
  cleanupAutoCreatedEmptyProjects(): void;
}

export interface NewRuntimeProject {
  id: string;
  spaceId: string;
  name: string;
  description?: string;
  mode: SessionMode | null;
  workdirMode: WorkdirMode | null;
  metadata: Record<string, unknown>;
  /** Whether the workspace shows it at once. */
  setActive: boolean;
}

let registered: RuntimeProjects | undefined;

/** That store reads the Spaces, so it comes to them and not the other way round. */
export function registerRuntimeProjects(projects: RuntimeProjects): void {
  registered = projects;
}

export function runtimeProjects(): RuntimeProjects | undefined {
  return registered;
}
