export { laterScreens } from './later-screens.ts';
export { openFilesTab } from './session/open-files-tab.ts';
export { markWrittenFiles } from './written-files.ts';

/** The screens are loaded when they are first shown. */
export const loadWorkspacePage = () => import('./workspace-page.tsx');
