import { isPlaceholderProjectName } from './space-names.ts';
import type { ProjectMeta } from './space-records.ts';

/** Lacks the Spaces whose sessions aren't known yet. */
export type ProjectsBySpaceId = Record<string, Record<string, ProjectMeta>>;

/** Whether the page created it by itself and nobody else knows it. */
export function isAutoCreatedPlaceholderProject({
  name,
  description,
  metadata,
}: Pick<ProjectMeta, 'name' | 'description' | 'metadata'>): boolean {
  if (metadata?.serverSynced === true) return false;
  return (
    metadata?.autoCreatedPlaceholder === true ||
    (name?.trim().toLowerCase() === 'new project' &&
      description?.trim().toLowerCase() === 'auto-created project')
  );
}

function isVisibleProject(project: ProjectMeta): boolean {
  return project.status !== 'archived' && !isAutoCreatedPlaceholderProject(project);
}

/** A session without a name of its own is named after what was said in it. */
function withHistoryDisplayName(project: ProjectMeta): ProjectMeta {
  const name = historyDisplayNameOf(project);
  return name && isPlaceholderProjectName(project.name, project.id)
    ? { ...project, name }
    : project;
}

export function historyDisplayNameOf({ metadata }: ProjectMeta): string {
  const name = metadata?.historyDisplayName;
  return typeof name === 'string' ? name.trim() : '';
}

const NO_PROJECTS: ProjectMeta[] = [];
const visibleLists = new WeakMap<object, ProjectMeta[]>();

/** The newest first. The list stays the same object until the Space's sessions change. */
export function listVisibleSpaceProjects(
  projectsBySpaceId: ProjectsBySpaceId,
  spaceId: string | null | undefined,
): ProjectMeta[] {
  const projects = spaceId ? projectsBySpaceId[spaceId] : undefined;
  if (!projects) return NO_PROJECTS;
  return remembered(projects, () =>
    Object.values(projects).filter(isVisibleProject).map(withHistoryDisplayName),
  );
}

/** Without the sessions that were left before their first message. */
export function listUsedSpaceProjects(
  projectsBySpaceId: ProjectsBySpaceId,
  spaceId: string,
): ProjectMeta[] {
  return listVisibleSpaceProjects(projectsBySpaceId, spaceId).filter(
    ({ id, name, metadata }) => metadata?.historyId || !isPlaceholderProjectName(name, id),
  );
}

/** Lists the sessions of all Spaces, under their stored names. */
export function listVisibleProjects(projectsBySpaceId: ProjectsBySpaceId): ProjectMeta[] {
  return remembered(projectsBySpaceId, () =>
    Object.values(projectsBySpaceId).flatMap((projects) =>
      Object.values(projects).filter(isVisibleProject),
    ),
  );
}

function remembered(source: object, list: () => ProjectMeta[]): ProjectMeta[] {
  const known = visibleLists.get(source);
  if (known) return known;
  const projects = list().sort((a, b) => b.createdAt - a.createdAt);
  visibleLists.set(source, projects);
  return projects;
}

export function spaceHasVisibleProjects(
  projectsBySpaceId: ProjectsBySpaceId,
  spaceId: string,
): boolean {
  return Object.values(projectsBySpaceId[spaceId] ?? {}).some(isVisibleProject);
}

/** Whether the cloud has yet to name one of its sessions. */
export function awaitsProjectNames(projectsBySpaceId: ProjectsBySpaceId, spaceId: string): boolean {
  return Object.values(projectsBySpaceId[spaceId] ?? {}).some(
    (project) => isVisibleProject(project) && isPlaceholderProjectName(project.name, project.id),
  );
}
