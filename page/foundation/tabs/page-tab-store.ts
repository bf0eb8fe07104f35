import { useStore } from 'zustand';
import { persist } from 'zustand/middleware';
import { createStore } from 'zustand/vanilla';
import type { Rectangle } from '#bridge/records.ts';
import { registerUserCache } from '../account/clear-user-data.ts';
import { getHost } from '../host.tsx';
import { uniqueId } from '../ids.ts';
import { validFields } from '../valid-fields.ts';
import { normalizeBrowserUrl } from './browser-address.ts';
import { findLostReport } from './lost-report.ts';
import {
  createPageTabStorage,
  DEFAULT_TIMELINE_DETAIL_LEVEL,
  migratePageTabRecord,
  normalizeTimelineDetailLevel,
  PAGE_TAB_RECORD_VERSION,
  type PageTabRecord,
} from './page-tab-record.ts';
import {
  type BrowserTab,
  makeChooserPreviewTab,
  makePreviewTabOfType,
  type PreviewFile,
  type PreviewTab,
  type PreviewTabType,
  type ReviewComment,
  type ReviewDraft,
  type ReviewIdentity,
  type ReviewRequest,
} from './preview-tabs.ts';
import { acknowledgeHandoffs, distinctIds, withoutHandoffs } from './review-handoffs.ts';
import {
  CLOSED_PREVIEW,
  changeTab,
  closeTab,
  openAgentTerminal,
  openBrowser,
  openFile,
  openReview,
  openTabOfType,
  pinReviewIdentity,
  placeTab,
  type SessionPreviewState,
  togglePreview,
  withoutShowing,
} from './session-preview.ts';
import { awaitTabFocus, stopAwaitingTabFocus } from './tab-focus.ts';
import { disposeTerminalEntry } from './terminal-registry.ts';

export const WorkspaceTab = {
  Workforce: 'workforce',
  Files: 'files',
  Triggers: 'triggers',
  Project: 'project',
  Dispatch: 'dispatch',
  NewProject: 'new-project',
  Runs: 'runs',
} as const;
export type WorkspaceTab = (typeof WorkspaceTab)[keyof typeof WorkspaceTab];

const TABS_WITH_CHAT: WorkspaceTab[] = ['workforce', 'project', 'runs', 'new-project'];

/** Whether it is a start screen, with the composer for the first message of a session. */
export function isStartTab(tab: WorkspaceTab): boolean {
  return tab === 'workforce' || tab === 'new-project';
}

/** A text for the chat's composer. */
export interface WorkspaceChatDraftRequest {
  requestId: number;
  projectId: string;
  content: string;
  reviewHandoffIds: string[];
}

/**
 * Screens ask each other for something by raising a request number, so that the same request can be
 * made twice in a row.
 */
interface PageTabState extends PageTabRecord {
  activeWorkspaceTab: WorkspaceTab;
  /** Raised whenever a start screen is asked for, even if it is shown already. */
  startRequestId: number;
  sessionSidePanelToggleRequestId: number;
  unviewedTabs: ReadonlySet<WorkspaceTab>;
  filesUnviewedForProjects: ReadonlySet<string>;
  taskBoxFocusRequestId: number;
  taskBoxFocusProjectId: string | null;
  taskBoxFocusTaskId: string | null;
  workspaceChatFocusRequestId: number;
  workspaceChatDraftRequest: WorkspaceChatDraftRequest | null;
  workspaceChatDraftRequestSequence: number;
  triggerAddDialogRequestId: number;
  pendingTriggerSelectId: number | null;
  scrollToTurnRequest: { projectId: string; taskId: string } | null;
  /** The agent at which the view of the team is to open. */
  workforceViewRequest: { taskId: string; agentId: string } | null;
  /** The project whose preview is shown. Preview actions apply to it, and do nothing without it. */
  sessionPreviewProjectId: string | null;
  /** Where the preview's browser is on the screen. */
  previewBrowserViewport: Rectangle | null;
}

export interface PageTabStore extends PageTabState {
  setActiveWorkspaceTab(tab: WorkspaceTab, options?: { clearFilesForProjectId?: string }): void;
  toggleWorkspaceSidebar(): void;
  setChatTimelineDetailLevel(level: string): void;
  requestToggleSessionSidePanel(): void;
  markTabAsUnviewed(tab: WorkspaceTab, projectId?: string): void;
  setScrollToTurnRequest(request: PageTabState['scrollToTurnRequest']): void;
  requestTaskBoxFocus(projectId?: string | null, taskId?: string | null): void;
  setWorkforceViewRequest(request: PageTabState['workforceViewRequest']): void;
  requestWorkspaceChatFocus(): void;
  /** Shows the page that starts a session, ready for typing. */
  showWorkspaceStart(): void;
  requestWorkspaceChatDraft(
    content: string,
    review?: { reviewTabId?: string; commentIds?: string[] },
  ): void;
  consumeWorkspaceChatDraft(requestId: number): void;
  /** The comments have reached the agents. */
  acknowledgeWorkspaceReviewHandoffs(projectId: string, handoffIds: string[]): void;
  /** The comments stay unsent. */
  discardWorkspaceReviewHandoffs(projectId: string, handoffIds: string[]): void;
  requestOpenTriggerAddDialog(): void;
  requestSelectTrigger(triggerId: number): void;
  consumeTriggerSelection(): void;
  setPreviewBrowserViewport(viewport: Rectangle | null): void;
  setSessionPreviewProject(projectId: string | null): void;

  toggleSessionPreview(): void;
  openPreviewTab(type: PreviewTabType): void;
  addChooserPreviewTab(): void;
  choosePreviewTabType(tabId: string, type: PreviewTabType): void;
  openFilePreview(file?: PreviewFile | null): void;
  openReviewPreview(target?: ReviewRequest): void;
  updateReviewComments(tabId: string, comments: ReviewComment[]): void;
  updateReviewDrafts(tabId: string, drafts: ReviewDraft[]): void;
  setReviewIdentity(tabId: string, identity: ReviewIdentity, targetKey?: string): void;
  /** Takes what the user typed. */
  openBrowserPreview(text: string): void;
  openAgentTerminalPreview(agentSourceId: string, title?: string, chooserTabId?: string): void;
  selectSessionPreviewTab(tabId: string): void;
  closeSessionPreviewTab(tabId: string): void;
  updateBrowserPreviewTab(tabId: string, patch: Partial<BrowserTab>): void;
  updateBrowserPreviewTabIn(projectId: string, tabId: string, patch: Partial<BrowserTab>): void;
  closeSessionPreview(): void;
  removeSessionPreviewProject(projectId: string): void;
}

const START: PageTabState = {
  activeWorkspaceTab: 'workforce',
  startRequestId: 0,
  workspaceSidebarHidden: false,
  chatTimelineDetailLevel: DEFAULT_TIMELINE_DETAIL_LEVEL,
  sessionSidePanelToggleRequestId: 0,
  unviewedTabs: new Set(),
  filesUnviewedForProjects: new Set(),
  taskBoxFocusRequestId: 0,
  taskBoxFocusProjectId: null,
  taskBoxFocusTaskId: null,
  workspaceChatFocusRequestId: 0,
  workspaceChatDraftRequest: null,
  workspaceChatDraftRequestSequence: 0,
  workspaceReviewHandoffs: [],
  triggerAddDialogRequestId: 0,
  pendingTriggerSelectId: null,
  scrollToTurnRequest: null,
  workforceViewRequest: null,
  sessionPreviewProjectId: null,
  sessionPreviewByProject: {},
  previewBrowserViewport: null,
};

export const pageTabStore = createStore<PageTabStore>()(
  persist(
    (set, get) => {
      type Change = (preview: SessionPreviewState, projectId: string) => SessionPreviewState;

      function changePreviewOf(projectId: string, change: Change): void {
        const { sessionPreviewByProject: previews } = get();
        const preview = previews[projectId] ?? CLOSED_PREVIEW;
        const changed = change(preview, projectId);
        if (changed === preview) return;
        set({ sessionPreviewByProject: { ...previews, [projectId]: changed } });
      }

      function changePreview(change: Change): void {
        const { sessionPreviewProjectId: projectId } = get();
        if (!projectId) return;
        const before = selectSessionPreview(get());
        changePreviewOf(projectId, change);
        const { open, activeTabId } = selectSessionPreview(get());
        if (open && !(before.open && activeTabId === before.activeTabId)) awaitTabFocus();
      }

      return {
        ...START,

        setActiveWorkspaceTab(tab, { clearFilesForProjectId } = {}) {
          const state = get();
          const projects = new Set(state.filesUnviewedForProjects);
          const unviewedTabs = new Set(state.unviewedTabs);
          if (tab === 'triggers') unviewedTabs.delete(tab);
          if (tab === 'files') {
            if (clearFilesForProjectId) projects.delete(clearFilesForProjectId);
            if (projects.size) unviewedTabs.add(tab);
            else unviewedTabs.delete(tab);
          }
          set({
            activeWorkspaceTab: tab,
            startRequestId: state.startRequestId + (isStartTab(tab) ? 1 : 0),
            unviewedTabs,
            filesUnviewedForProjects: projects,
          });
        },
        toggleWorkspaceSidebar: () =>
          set((state) => ({ workspaceSidebarHidden: !state.workspaceSidebarHidden })),
        setChatTimelineDetailLevel: (level) =>
          set({ chatTimelineDetailLevel: normalizeTimelineDetailLevel(level) }),
        requestToggleSessionSidePanel: () =>
          set((state) => ({
            sessionSidePanelToggleRequestId: state.sessionSidePanelToggleRequestId + 1,
          })),
        markTabAsUnviewed(tab, projectId) {
          if (tab === 'files' && !projectId) return;
          set((state) => ({
            unviewedTabs: new Set(state.unviewedTabs).add(tab),
            ...(tab === 'files' && projectId
              ? {
                  filesUnviewedForProjects: new Set(state.filesUnviewedForProjects).add(projectId),
                }
              : {}),
          }));
        },
        setScrollToTurnRequest: (scrollToTurnRequest) => set({ scrollToTurnRequest }),
        requestTaskBoxFocus: (projectId = null, taskId = null) =>
          set((state) => ({
            taskBoxFocusRequestId: state.taskBoxFocusRequestId + 1,
            taskBoxFocusProjectId: projectId,
            taskBoxFocusTaskId: taskId,
          })),
        setWorkforceViewRequest: (workforceViewRequest) => set({ workforceViewRequest }),

        requestWorkspaceChatFocus: () =>
          set((state) => ({
            activeWorkspaceTab: TABS_WITH_CHAT.includes(state.activeWorkspaceTab)
              ? state.activeWorkspaceTab
              : 'project',
            workspaceChatFocusRequestId: state.workspaceChatFocusRequestId + 1,
          })),
        showWorkspaceStart() {
          get().setActiveWorkspaceTab('workforce');
          get().requestWorkspaceChatFocus();
        },
        requestWorkspaceChatDraft(text, { reviewTabId, commentIds = [] } = {}) {
          const content = text.trim();
          const { sessionPreviewProjectId: projectId, ...state } = get();
          if (!content || !projectId) return;
          // Handoffs from earlier page loads keep their numbers, while the sequence restarts.
          const requestId =
            1 +
            Math.max(
              state.workspaceChatDraftRequestSequence,
              ...state.workspaceReviewHandoffs.map((handoff) => handoff.requestId),
            );
          const draft = { requestId, projectId, content };
          const comments = distinctIds(commentIds);
          const handoffs =
            reviewTabId && comments.length
              ? [{ ...draft, handoffId: uniqueId(), reviewTabId, commentIds: comments }]
              : [];
          set({
            workspaceChatDraftRequestSequence: requestId,
            workspaceChatDraftRequest: {
              ...draft,
              reviewHandoffIds: handoffs.map(({ handoffId }) => handoffId),
            },
            workspaceReviewHandoffs: [...state.workspaceReviewHandoffs, ...handoffs],
          });
          state.requestWorkspaceChatFocus();
        },
        consumeWorkspaceChatDraft(requestId) {
          if (get().workspaceChatDraftRequest?.requestId !== requestId) return;
          set({ workspaceChatDraftRequest: null });
        },
        acknowledgeWorkspaceReviewHandoffs: (projectId, handoffIds) =>
          set((state) => acknowledgeHandoffs(state, projectId, handoffIds)),
        discardWorkspaceReviewHandoffs: (projectId, handoffIds) =>
          set((state) => withoutHandoffs(state, projectId, handoffIds)),

        requestOpenTriggerAddDialog() {
          get().setActiveWorkspaceTab('triggers');
          set((state) => ({ triggerAddDialogRequestId: state.triggerAddDialogRequestId + 1 }));
        },
        requestSelectTrigger: (triggerId) => set({ pendingTriggerSelectId: triggerId }),
        consumeTriggerSelection: () => set({ pendingTriggerSelectId: null }),
        setPreviewBrowserViewport: (viewport) => set({ previewBrowserViewport: viewport }),
        setSessionPreviewProject(projectId) {
          if (get().sessionPreviewProjectId === projectId) return;
          stopAwaitingTabFocus();
          set({ sessionPreviewProjectId: projectId });
        },

        toggleSessionPreview: () => changePreview(togglePreview),
        openPreviewTab: (type) =>
          changePreview((preview, projectId) => openTabOfType(preview, type, projectId)),
        addChooserPreviewTab: () =>
          changePreview((preview) => placeTab(preview, makeChooserPreviewTab())),
        choosePreviewTabType: (tabId, type) =>
          changePreview((preview, projectId) =>
            placeTab(preview, makePreviewTabOfType(type, projectId), tabOf(preview, tabId)),
          ),
        openFilePreview: (file = null) => changePreview((preview) => openFile(preview, file)),
        openReviewPreview: (target) => changePreview((preview) => openReview(preview, target)),
        updateReviewComments: (tabId, reviewComments) =>
          changePreview((preview) =>
            changeTab(preview, tabId, 'review', (tab) => ({ ...tab, reviewComments })),
          ),
        updateReviewDrafts: (tabId, reviewDrafts) =>
          changePreview((preview) =>
            changeTab(preview, tabId, 'review', (tab) => ({ ...tab, reviewDrafts })),
          ),
        setReviewIdentity: (tabId, identity, targetKey) =>
          changePreview((preview) =>
            changeTab(preview, tabId, 'review', (tab) =>
              pinReviewIdentity(tab, identity, targetKey),
            ),
          ),
        openBrowserPreview(text) {
          const address = normalizeBrowserUrl(text);
          if (!address.ok) return;
          changePreview((preview, projectId) => openBrowser(preview, address.url, projectId));
        },
        openAgentTerminalPreview: (agentSourceId, title, chooserTabId) =>
          changePreview((preview) =>
            openAgentTerminal(preview, agentSourceId, title, chooserTabId),
          ),
        selectSessionPreviewTab: (tabId) =>
          changePreview((preview) =>
            tabOf(preview, tabId) ? { ...preview, activeTabId: tabId } : preview,
          ),
        closeSessionPreviewTab: (tabId) =>
          changePreview((preview) => {
            disposePreviewTerminals(preview.tabs.filter(({ id }) => id === tabId));
            return closeTab(preview, tabId);
          }),
        updateBrowserPreviewTab: (tabId, patch) =>
          changePreview((preview) =>
            changeTab(preview, tabId, 'browser', (tab) => ({ ...tab, ...patch })),
          ),
        updateBrowserPreviewTabIn: (projectId, tabId, patch) =>
          changePreviewOf(projectId, (preview) =>
            changeTab(preview, tabId, 'browser', (tab) => ({ ...tab, ...patch })),
          ),
        closeSessionPreview: () =>
          changePreview((preview) => (preview.open ? { ...preview, open: false } : preview)),
        removeSessionPreviewProject(projectId) {
          const { sessionPreviewByProject, sessionPreviewProjectId } = get();
          const { [projectId]: removed, ...others } = sessionPreviewByProject;
          disposePreviewTerminals(removed?.tabs ?? []);
          set({
            sessionPreviewByProject: others,
            ...(sessionPreviewProjectId === projectId
              ? { sessionPreviewProjectId: null, previewBrowserViewport: null }
              : {}),
          });
        },
      };
    },
    {
      name: 'quelix-page-tab',
      version: PAGE_TAB_RECORD_VERSION,
      storage: createPageTabStorage(),
      partialize: (state): PageTabRecord => ({
        workspaceSidebarHidden: state.workspaceSidebarHidden,
        chatTimelineDetailLevel: state.chatTimelineDetailLevel,
        workspaceReviewHandoffs: state.workspaceReviewHandoffs,
        sessionPreviewByProject: state.sessionPreviewByProject,
      }),
      migrate: (saved, version) => migratePageTabRecord(saved, version) as PageTabRecord,
      merge(saved, current) {
        const merged = { ...current, ...validFields(saved, current) };
        const previews = withoutShowing(findLostReport(), merged.sessionPreviewByProject);
        return { ...merged, sessionPreviewByProject: previews };
      },
    },
  ),
);

export const getPageTabStore = pageTabStore.getState;

// The next user must neither load the web pages in the last one's preview, nor see marks of their work.
registerUserCache(() => {
  const { activeWorkspaceTab, unviewedTabs, filesUnviewedForProjects } = START;
  pageTabStore.setState({
    activeWorkspaceTab,
    unviewedTabs,
    filesUnviewedForProjects,
    sessionPreviewProjectId: null,
    workspaceChatDraftRequest: null,
  });
  // Nobody could see or stop what runs in them.
  const previews = Object.values(getPageTabStore().sessionPreviewByProject);
  disposePreviewTerminals(previews.flatMap(({ tabs }) => tabs));
});

export function usePageTabStore<Selected>(select: (state: PageTabStore) => Selected): Selected {
  return useStore(pageTabStore, select);
}

export function selectSessionPreview(state: PageTabStore): SessionPreviewState {
  const { sessionPreviewProjectId: projectId, sessionPreviewByProject: previews } = state;
  return (projectId && previews[projectId]) || CLOSED_PREVIEW;
}

function tabOf(preview: SessionPreviewState, tabId: string): PreviewTab | undefined {
  return preview.tabs.find(({ id }) => id === tabId);
}

function disposePreviewTerminals(tabs: PreviewTab[]): void {
  for (const tab of tabs) {
    if (tab.type === 'terminal' && tab.shellId) {
      disposeTerminalEntry(getHost().desktopApi, tab.shellId);
    }
  }
}
