import { loadSkillsProvider } from '#page/skills/index.ts';

export type { SessionScreen } from './home-hub.tsx';
export { useNewSpaceCreation } from './new-space/new-space-creation.ts';
export { NewSpaceDialog } from './new-space/new-space-dialog.tsx';
export { DeleteSpaceDialog, RenameSpaceDialog, SpaceActionsMenu } from './space-actions.tsx';

/** It is large, and loaded when it is first shown. */
export async function loadHomePage() {
  // The page stands in the provider, which it would otherwise ask for only now.
  const [page] = await Promise.all([import('./home-page.tsx'), loadSkillsProvider()]);
  return page;
}
