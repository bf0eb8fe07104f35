import { hasScratchFolder, isLegacySpace } from './space-kinds.ts';
import { isPlaceholderSpaceName } from './space-names.ts';
import type { Space } from './space-records.ts';
import { type ProjectsBySpaceId, spaceHasVisibleProjects } from './visible-projects.ts';

/** The `createdFrom` of Spaces that the page creates without being asked. */
const PLACEHOLDER_SPACE_ORIGINS: unknown[] = [
  'initial_hydrate',
  'home_hub_toolbar',
  'top_bar',
  'project_sidebar_space_selector',
  'space_detail_sidebar',
  'workspace_space_picker',
];

/** In the metadata of a Space whose profile the user has changed. */
export const PROFILE_MARK = 'hasProfile';

/** Whether nothing but its sessions makes the Space worth keeping. */
export function isPlaceholderSpace(space: Space): boolean {
  return (
    !isLegacySpace(space) &&
    space.status === 'active' &&
    space.sourceType === 'blank' &&
    (!space.rootPath || hasScratchFolder(space)) &&
    isPlaceholderSpaceName(space.name) &&
    space.metadata?.[PROFILE_MARK] !== true
  );
}

/** False until the Space's sessions are known. */
export function isEmptyBlankSpace(space: Space, projectsBySpaceId: ProjectsBySpaceId): boolean {
  return (
    isPlaceholderSpace(space) &&
    projectsBySpaceId[space.id] !== undefined &&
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
