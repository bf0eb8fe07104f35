import type { ComponentType, ReactNode } from 'react';
import type { AutomationsView } from '#page/automations/automations-view.ts';
import type { OwnWorker } from '#page/foundation/account/workers.ts';
import type { PreviewFile } from '#page/foundation/tabs/preview-tabs.ts';

interface LaterScreens {
  /** The files of the active session. */
  Files: ComponentType | null;
  Automations: ComponentType<AutomationsView> | null;
  Dispatch: ComponentType | null;
  SessionPreview: ComponentType<{
    /** The column has its width: what is measured in it stays so. */
    displaySettled: boolean;
    onJumpToFiles: (file?: PreviewFile | null) => void;
  }> | null;
  SessionSidePanel: ComponentType<{
    scope: 'latest' | 'all';
    agentHeaderAction?: ReactNode;
  }> | null;
  WorkforceOverlay: ComponentType<{
    open: boolean;
    onClose: () => void;
    workforcePanelKey: string;
  }> | null;
  WorkerEditor: ComponentType<{
    open: boolean;
    onOpenChange: (open: boolean) => void;
    /** Absent: a new one. */
    worker?: OwnWorker;
  }> | null;
  /** Where the user chooses a model; it stands on the home page. */
  hasModelSettings: boolean;
  /** So with connectors and skills. */
  hasToolSettings: boolean;
  /** So with a Space's own settings. */
  hasSpaceProfile: boolean;
}

/**
 * Screens that have their place in the workspace and aren't built yet. Whatever leads to one is
 * hidden until it stands here, as `lazy(() => import(…))`.
 */
export const laterScreens: LaterScreens = {
  Files: null,
  Automations: null,
  Dispatch: null,
  SessionPreview: null,
  SessionSidePanel: null,
  WorkforceOverlay: null,
  WorkerEditor: null,
  hasModelSettings: false,
  hasToolSettings: false,
  hasSpaceProfile: false,
};
