/**
 * Lists the tabs of a Space's details once, so that the type and the address builder follow the
 * list.
 */
export const SPACE_TAB_IDS = [
  'projects',
  'tasks',
  'triggers',
  'context',
  'memory',
  'workspace-profile',
] as const;
export type SpaceTabId = (typeof SPACE_TAB_IDS)[number];

/** The home page with one Space's details. */
export function spaceDetailPath(spaceId: string, tab: SpaceTabId): string {
  return `/home?section=spaces&spaceId=${encodeURIComponent(spaceId)}&spaceTab=${tab}`;
}
