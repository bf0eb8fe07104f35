export { useNewSpaceCreation } from './new-space/new-space-creation.ts';
export { NewSpaceDialog } from './new-space/new-space-dialog.tsx';
export { DeleteSpaceDialog, RenameSpaceDialog, SpaceActionsMenu } from './space-actions.tsx';
