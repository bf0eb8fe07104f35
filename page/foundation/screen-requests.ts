import type { StateCreator } from 'zustand/vanilla';
import { hasChat, type WorkspaceTab } from './tabs/workspace-tab.ts';

/**
 * What screens ask each other for: to take the keyboard, to scroll somewhere, to open a dialog. Most do so
 * by raising a request number, so that the same request can be made twice in a row.
 */
export interface ScreenRequests {
  workspaceChatFocusRequestId: number;
  sessionSidePanelToggleRequestId: number;
  taskBoxFocusRequestId: number;
  taskBoxFocusProjectId: string | null;
  taskBoxFocusTaskId: string | null;
  scrollToTurnRequest: { projectId: string; taskId: string } | null;
  /** The agent at which the view of the team is to open. */
  workforceViewRequest: { taskId: string; agentId: string } | null;
  triggerAddDialogRequestId: number;
  pendingTriggerSelectId: number | null;

  requestWorkspaceChatFocus(): void;
  requestToggleSessionSidePanel(): void;
  requestTaskBoxFocus(projectId?: string | null, taskId?: string | null): void;
  setScrollToTurnRequest(request: ScreenRequests['scrollToTurnRequest']): void;
  setWorkforceViewRequest(request: ScreenRequests['workforceViewRequest']): void;
  requestOpenTriggerAddDialog(): void;
  requestSelectTrigger(triggerId: number): void;
  consumeTriggerSelection(): void;
}

/** What it uses of the rest of the store. */
interface Rest {
  activeWorkspaceTab: WorkspaceTab;
  setActiveWorkspaceTab(tab: WorkspaceTab): void;
}

/** Makes this part of the page's tab store. */
export const createScreenRequests: StateCreator<ScreenRequests & Rest, [], [], ScreenRequests> = (
  set,
  get,
) => ({
  workspaceChatFocusRequestId: 0,
  sessionSidePanelToggleRequestId: 0,
  taskBoxFocusRequestId: 0,
  taskBoxFocusProjectId: null,
  taskBoxFocusTaskId: null,
  scrollToTurnRequest: null,
  workforceViewRequest: null,
  triggerAddDialogRequestId: 0,
  pendingTriggerSelectId: null,

  requestWorkspaceChatFocus: () =>
    set(({ activeWorkspaceTab: tab, workspaceChatFocusRequestId }) => ({
      activeWorkspaceTab: hasChat(tab) ? tab : 'project',
      workspaceChatFocusRequestId: workspaceChatFocusRequestId + 1,
    })),
  requestToggleSessionSidePanel: () =>
    set((state) => ({
      sessionSidePanelToggleRequestId: state.sessionSidePanelToggleRequestId + 1,
    })),
  requestTaskBoxFocus: (projectId = null, taskId = null) =>
    set((state) => ({
      taskBoxFocusRequestId: state.taskBoxFocusRequestId + 1,
      taskBoxFocusProjectId: projectId,
      taskBoxFocusTaskId: taskId,
    })),
  setScrollToTurnRequest: (scrollToTurnRequest) => set({ scrollToTurnRequest }),
  setWorkforceViewRequest: (workforceViewRequest) => set({ workforceViewRequest }),
  requestOpenTriggerAddDialog() {
    get().setActiveWorkspaceTab('triggers');
    set((state) => ({ triggerAddDialogRequestId: state.triggerAddDialogRequestId + 1 }));
  },
  requestSelectTrigger: (triggerId) => set({ pendingTriggerSelectId: triggerId }),
  consumeTriggerSelection: () => set({ pendingTriggerSelectId: null }),
});
