import { isLegacySpace } from './space-kinds.ts';
import { isPlaceholderProjectName, isPlaceholderSpaceName } from './space-names.ts';
import type { ProjectMeta, Space } from './space-records.ts';

export type ProjectsBySpaceId = Record<string, Record<string, ProjectMeta>>;

/** The `createdFrom` of Spaces that the page creates without being asked. */
const PLACEHOLDER_SPACE_ORIGINS: unknown[] = [
  'initial_hydrate',
  'home_hub_toolbar',
  'top_bar',
  'project_sidebar_space_selector',
  'space_detail_sidebar',
  'workspace_space_picker',
];

/** The `localWorkspaceSource` of a Space in a folder of the backend. */
export const SCRATCH_SOURCE = 'scratch_space';

/** In the metadata of a Space whose profile the user has changed. */
export const PROFILE_MARK = 'hasProfile';

export function isAutoCreatedPlaceholderProject(project: ProjectMeta): boolean {
  const { name, description, metadata } = project;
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

/** Whether its folder is one that the backend made, not the user's own. */
export function hasScratchFolder({ metadata }: Space): boolean {
  return metadata?.localWorkspaceSource === SCRATCH_SOURCE;
}

export function isEmptyBlankSpace(space: Space, projectsBySpaceId: ProjectsBySpaceId): boolean {
  return (
    !isLegacySpace(space) &&
    space.status === 'active' &&
    space.sourceType === 'blank' &&
    (!space.rootPath || hasScratchFolder(space)) &&
    isPlaceholderSpaceName(space.name) &&
    space.metadata?.[PROFILE_MARK] !== true &&
    !spaceHasVisibleProjects(projectsBySpaceId, space.id)
  );
}

/** Leaves out what the user has archived or never used. */
export function isListedSpace(space: Space, projectsBySpaceId: ProjectsBySpaceId): boolean {
  return space.status !== 'archived' && !isEmptyBlankSpace(space, projectsBySpaceId);
}

/** The Spaces that the user works in, by their names. */
export function listActiveSpaces({
  spaces,
  projectsBySpaceId,
}: {
  spaces: Record<string, Space>;
  projectsBySpaceId: ProjectsBySpaceId;
}): Space[] {
  return Object.values(spaces)
    .filter((space) => space.status === 'active' && isListedSpace(space, projectsBySpaceId))
    .sort((one, other) => one.name.localeCompare(other.name));
}

/** Whether the page created the Space by itself and nobody has used it. */
export function isDisposablePlaceholderSpace(
  space: Space,
  projectsBySpaceId: ProjectsBySpaceId,
): boolean {
  const { autoCreatedPlaceholder, createdFrom } = space.metadata ?? {};
  return (
    autoCreatedPlaceholder === true &&
    PLACEHOLDER_SPACE_ORIGINS.includes(createdFrom) &&
    isEmptyBlankSpace(space, projectsBySpaceId)
  );
}
