import { loadSkillsProvider } from '#page/skills/index.ts';

export type { SessionScreen } from './home-hub.tsx';
export { useNewSpaceCreation } from './new-space/new-space-creation.ts';
export { NewSpaceDialog } from './new-space/new-space-dialog.tsx';
export {
  DeleteSpaceDialog,
  RenameSpaceDialog,
  SpaceActionsMenu,
  type SpaceDialogs,
} from './space-actions.tsx';
export { useSpaceSearch } from './use-listed-spaces.ts';

/** The page is large, so it is loaded when it is first shown. */
export async function loadHomePage() {
  // The page is rendered inside the provider, so both load at the same time.
  const [page] = await Promise.all([import('./home-page.tsx'), loadSkillsProvider()]);
  return page;
}
