import type { Translate } from '../texts/translation.ts';
import { isUntitledSpaceTitle } from './space-names.ts';
import type { Space } from './space-records.ts';

/** Holds sessions from before there were Spaces. */
export function isLegacySpace(space: Space): boolean {
  return space.metadata?.legacy === true || space.sourceType === 'legacy';
}

export function isNonLegacySpace(space: Space | null | undefined): boolean {
  return !!space && !isLegacySpace(space);
}

export function isLocalFolderSpace(space: Space | null | undefined): boolean {
  return !!space && (space.sourceType === 'folder' || !!space.rootPath);
}

/** The `localWorkspaceSource` of a Space in a folder of the backend. */
export const SCRATCH_SOURCE = 'scratch_space';

/** Whether its folder is one that the backend made, not the user's own. */
export function hasScratchFolder({ metadata }: Space): boolean {
  return metadata?.localWorkspaceSource === SCRATCH_SOURCE;
}

/** Neither named nor given a folder: its files have no place yet. */
export function isUnboundBlankSpace(
  space: Space | null | undefined,
  translate: Translate,
): boolean {
  return !!space && !isLocalFolderSpace(space) && isUntitledSpaceTitle(space.name, translate);
}

export function filesTabLocationLabel(
  space: Space | null | undefined,
  translate: Translate,
): { label: string; tooltip?: string } | undefined {
  if (!space) return undefined;
  if (isUnboundBlankSpace(space, translate)) {
    return {
      label: translate('layout.files-tab-unbound'),
      tooltip: translate('layout.files-tab-unbound-tooltip'),
    };
  }
  return {
    label: translate(
      isLocalFolderSpace(space) ? 'layout.files-tab-local' : 'layout.files-tab-remote',
    ),
  };
}

export function spaceTagLabel(space: Space, translate: Translate): string {
  if (isLegacySpace(space)) return translate('layout.spaces-hub-legacy-tag');
  if (isLocalFolderSpace(space)) return translate('layout.spaces-hub-local-tag');
  return translate('layout.spaces-hub-remote-tag');
}

export function spaceStatusLabel(status: string | undefined, translate: Translate): string {
  if (status === 'disconnected') return translate('layout.home-space-status-disconnected');
  if (status === 'archived') return translate('layout.home-space-status-archived');
  return translate('layout.home-space-status-active');
}
