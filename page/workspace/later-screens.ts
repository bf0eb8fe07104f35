import { type ComponentType, lazy, type ReactNode } from 'react';
import { type AutomationsView, loadAutomations } from '#page/automations/index.ts';
import { loadFolderBrowser, loadSessionPreviewPanel } from '#page/files/index.ts';
import type { OwnWorker } from '#page/foundation/account/workers.ts';
import type { PreviewFile } from '#page/foundation/tabs/preview-tabs.ts';
import { shownWhenLoaded } from '#page/kit/shown-when-loaded.tsx';
import { loadDispatchPanel } from '#page/remote-control/index.ts';

interface LaterScreens {
  /** The files of the active session. */
  Files: ComponentType | null;
  Automations: ComponentType<AutomationsView> | null;
  Dispatch: ComponentType | null;
  SessionPreview: ComponentType<{
    /** The column has reached its final width, so it is safe to measure. */
    displaySettled: boolean;
    onJumpToFiles?: (file?: PreviewFile | null) => void;
  }> | null;
  /** Whether the preview can show what a run changed. */
  hasReview: boolean;
  SessionSidePanel: ComponentType<{
    scope: 'latest' | 'all';
    agentHeaderAction?: ReactNode;
  }> | null;
  WorkforceOverlay: ComponentType<{
    open: boolean;
    onClose: () => void;
  }> | null;
  WorkerEditor: ComponentType<{
    open: boolean;
    onOpenChange: (open: boolean) => void;
    /** Undefined for a new worker. */
    worker?: OwnWorker;
  }> | null;
}

/**
 * Screens of the workspace that haven't been built yet. Everything that leads to one stays hidden
 * until it is added here as `lazy(() => import(…))`.
 */
export const laterScreens: LaterScreens = {
  Files: lazy(loadFolderBrowser),
  Automations: shownWhenLoaded(loadAutomations),
  Dispatch: shownWhenLoaded(loadDispatchPanel),
  SessionPreview: shownWhenLoaded(loadSessionPreviewPanel),
  hasReview: true,
  SessionSidePanel: shownWhenLoaded(() => import('./side-panel/session-side-panel.tsx')),
  WorkforceOverlay: shownWhenLoaded(() => import('./workforce/workforce-overlay.tsx')),
  WorkerEditor: shownWhenLoaded(() => import('./agents/editor/worker-editor.tsx')),
};
