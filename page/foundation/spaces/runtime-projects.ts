import type { SessionMode, WorkdirMode } from '#api/backend.ts';
import type { CloudProject, GroupedHistoryProject } from '#api/cloud.ts';

/** The part of the project store that the Spaces need. */
export interface RuntimeProjects {
  listProjects(): { id: string; spaceId?: string }[];
  shownProjectId(): string | null;
  createProject(project: NewRuntimeProject): void;
  setProjectSpace(projectId: string, spaceId: string): void;
  /** Called after each sync of a Space, with the sessions that aren't archived. */
  upsertProjectsFromServer(projects: CloudProject[]): void;
  /** For the status icons of sessions that aren't open. */
  showHistoryStatus(history: GroupedHistoryProject[]): void;
  cleanupAutoCreatedEmptyProjects(): void;
}

interface NewRuntimeProject {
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

/** The project store imports the Spaces, so they can't import it in turn. */
export function registerRuntimeProjects(projects: RuntimeProjects): void {
  registered = projects;
}

export function runtimeProjects(): RuntimeProjects | undefined {
  return registered;
}
