/*
 * Gathers what the rest of the page uses from this folder. Small helpers are exported directly,
 * while the larger panes stand behind functions that call `import()`, so that their code is
 * fetched only when one is called. The two code editor loaders also pass through
 * `withEditorTexts`.
 */
import { shownWhenLoaded } from '#page/kit/shown-when-loaded.tsx';
import { withEditorTexts } from './code-editor/editor-texts.ts';

export type { LineCounts } from '#api/line-counts.ts';
export { listFiles } from './folder/list-files.ts';
export { fetchAsDataUrl } from './preview/remote-file.ts';
export { LineTotals } from './review/line-totals.tsx';
export { useSaveEntry } from './versions/save-entry.ts';
export type { WorkspaceSavePoint } from './versions/space-save-point.ts';
export { SpaceVersionDialogs } from './versions/space-version-dialogs.tsx';
export { useWorkspaceSavePoint } from './versions/use-workspace-save-point.ts';

/** For the kit's lazy viewer: the code editor is loaded when code is first shown. */
export const loadSourceCodeViewer = () =>
  withEditorTexts(() => import('./code-editor/source-code-viewer.tsx'));
export const loadSourceCodeEditor = () =>
  withEditorTexts(() => import('./code-editor/source-code-editor.tsx'));

/** Web pages, files and terminals beside the chat. */
export const loadSessionPreviewPanel = () => import('./panel/session-preview-panel.tsx');
export const loadFolderBrowser = () => import('./folder/folder-browser.tsx');
/**
 * Made once for the module, because a component made during a render would be a new one each time
 * and lose its state.
 */
export const FolderBrowser = shownWhenLoaded(loadFolderBrowser);
export const loadFetchedFolder = () => import('./folder/fetched-folder.tsx');
export const loadTerminalEmulator = () => import('./terminals/emulator.ts');
