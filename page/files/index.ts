export { useSaveEntry } from './versions/save-entry.ts';
export { SpaceVersionDialogs } from './versions/space-version-dialogs.tsx';
export { useWorkspaceSavePoint } from './versions/use-workspace-save-point.ts';
export type { WorkspaceSavePoint } from './versions/workspace-save-point.ts';
