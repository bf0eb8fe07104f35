export { deleteAndLeaveSession } from './session/leave-session.ts';
export { openFilesTab } from './session/open-files-tab.ts';
export { openSession } from './session/open-session.ts';
export { markWrittenFiles } from './written-files.ts';

/** The screens are loaded when they are first shown. */
export const loadWorkspacePage = () => import('./workspace-page.tsx');
