/** The home page with one Space's details. */
export function spaceDetailPath(spaceId: string, tab: 'workspace-profile' | 'memory'): string {
  return `/home?section=spaces&spaceId=${encodeURIComponent(spaceId)}&spaceTab=${tab}`;
}
