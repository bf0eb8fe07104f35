import { lazy } from 'react';
import { loadAutomations } from '#page/automations/index.ts';
import { loadFolderBrowser, loadSessionPreviewPanel } from '#page/files/index.ts';
import { shownWhenLoaded } from '#page/kit/shown-when-loaded.tsx';
import { loadDispatchPanel } from '#page/remote-control/index.ts';

// Screens whose code is loaded when they are first shown.
export const FolderBrowser = lazy(loadFolderBrowser);
export const Automations = shownWhenLoaded(loadAutomations);
export const DispatchPanel = shownWhenLoaded(loadDispatchPanel);
export const SessionPreview = shownWhenLoaded(loadSessionPreviewPanel);
export const SessionSidePanel = shownWhenLoaded(
  () => import('./side-panel/session-side-panel.tsx'),
);
export const WorkforceOverlay = shownWhenLoaded(() => import('./workforce/workforce-overlay.tsx'));
export const WorkerEditor = shownWhenLoaded(() => import('./agents/editor/worker-editor.tsx'));
