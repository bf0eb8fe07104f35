/*
 * Carries out the app's commands for the user's current place. `runAppCommand` looks a command up
 * in three tables, which differ in their conditions: dialogs open at any time, navigations need a
 * token and wait for unsaved edits, and session views need the open project tab. The effects act
 * on the stores directly, and use the `Frame` of the caller for routes and dialogs.
 */
import type { ComponentType } from 'react';
import type { NavigateFunction } from 'react-router';
import type { AppCommandId } from '#bridge/app-commands.ts';
import { getAuthStore } from '#page/foundation/account/auth-store.ts';
import {
  fromState,
  HOME_PATH,
  isHomeOrSettingsPath,
  withDetailFrom,
} from '#page/foundation/navigation-state.ts';
import { runAfterPendingSave } from '#page/foundation/pending-save.ts';
import { openSettingsSection, settingsRequestStore } from '#page/foundation/settings-request.ts';
import { spaceDetailPath } from '#page/foundation/spaces/space-detail-path.ts';
import { getSpaceStore } from '#page/foundation/spaces/space-store.ts';
import { getPageTabStore } from '#page/foundation/tabs/page-tab-store.ts';
import type { WorkspaceTab } from '#page/foundation/tabs/workspace-tab.ts';
import { getProjectStore } from '#page/run-engine/projects/index.ts';
import { openFilesTab } from '#page/workspace/index.ts';
import { ShortcutsDialog } from './shortcuts-dialog.tsx';
import { SupportDialog } from './support-dialog.tsx';

export type FrameDialog = ComponentType<{
  open: boolean;
  onOpenChange: (open: boolean) => void;
}>;

/** Where the user is, and how to get elsewhere. */
export interface Frame {
  pathname: string;
  search: string;
  state: Record<string, unknown> | null;
  navigate: NavigateFunction;
  openDialog(dialog: FrameDialog): void;
}

/**
 * A command missing from a table does nothing there, and what an effect returns is ignored.
 */
type Effects = Partial<Record<AppCommandId, (frame: Frame) => unknown>>;

const DIALOGS: Effects = {
  'keyboard-shortcuts': ({ openDialog }) => openDialog(ShortcutsDialog),
  'report-bug': ({ openDialog }) => openDialog(SupportDialog),
};

/** Commands that may leave a screen with unsaved edits. */
const NAVIGATIONS: Effects = {
  'navigate-home': (frame) => openHome(frame, HOME_PATH),
  'navigate-configuration'(frame) {
    // Without an active space there is nowhere to go, and the user stays on the same page.
    const { activeSpaceId } = getSpaceStore();
    if (activeSpaceId) openHome(frame, spaceDetailPath(activeSpaceId, 'workspace-profile'));
  },
  'navigate-workspace'({ navigate }) {
    getPageTabStore().showWorkspaceStart();
    void navigate('/');
  },
  'navigate-scheduled': (frame) => openWorkspaceTab(frame, 'triggers'),
  'navigate-dispatch': (frame) => openWorkspaceTab(frame, 'dispatch'),
  'navigate-files': ({ navigate }) => openFilesTab() && navigate('/'),
  'new-project'(frame) {
    // The project is cleared before the tab opens, so the new session doesn't start with the old
    // one selected. The focus request comes last, when the tab has been set.
    getProjectStore().setActiveProject(null);
    openWorkspaceTab(frame, 'new-project');
    getPageTabStore().requestWorkspaceChatFocus();
  },
};

/**
 * These act on the session in view, so `runAppCommand` calls them only on '/' with the tab
 * 'project'.
 */
const SESSION_VIEWS: Effects = {
  'toggle-timeline-view'() {
    // Any level other than 'narrative' switches back to 'narrative'.
    const { chatTimelineDetailLevel: level, setChatTimelineDetailLevel } = getPageTabStore();
    setChatTimelineDetailLevel(level === 'narrative' ? 'trajectory' : 'narrative');
  },
  'toggle-session-side-panel': () => getPageTabStore().requestToggleSessionSidePanel(),
  'toggle-preview-panel': () => getPageTabStore().toggleSessionPreview(),
  'open-preview-browser': () => getPageTabStore().openPreviewTab('browser'),
  'open-preview-terminal': () => getPageTabStore().openPreviewTab('terminal'),
};

/**
 * No command is in more than one table, so the steps below don't need to exclude each other.
 */
export function runAppCommand(command: AppCommandId, frame: Frame): void {
  DIALOGS[command]?.(frame);
  // The menu is there before the user has signed in, when there is nothing to act on.
  if (!getAuthStore().token) return;

  if (command === 'open-settings') openSettingsSection('settings');
  const navigation = NAVIGATIONS[command];
  if (navigation) {
    // The callback may run later or, if saving fails, not at all. Closing the settings is part of
    // it, so that they stay open with the edits. It uses the frame from when the command was
    // given.
    void runAfterPendingSave(() => {
      settingsRequestStore.getState().closeSettings();
      navigation(frame);
    });
  }
  // What follows changes the workspace, which is on screen only at '/'.
  if (frame.pathname !== '/') return;
  if (command === 'toggle-workspace-sidebar') getPageTabStore().toggleWorkspaceSidebar();
  if (getPageTabStore().activeWorkspaceTab === 'project') SESSION_VIEWS[command]?.(frame);
}

function openHome({ navigate, pathname, search, state }: Frame, target: string): void {
  // Includes the query, so that going back restores the same view, such as '/home?tab=x'.
  const here = pathname + search;
  // Within the home page, the workspace behind it must stay as it is.
  const isOnHub = isHomeOrSettingsPath(pathname);
  void navigate(target, { state: isOnHub ? withDetailFrom(state, here) : fromState(here) });
}

/**
 * The tab is set before the route changes, so the workspace finds it already chosen when it
 * appears.
 */
function openWorkspaceTab({ navigate }: Frame, tab: WorkspaceTab): void {
  getPageTabStore().setActiveWorkspaceTab(tab);
  void navigate('/');
}
