/*
 * Holds the state of the page's workspace tabs and of each project's preview, and saves part of it
 * through zustand's persist. Preview actions pass a function from session-preview.ts to
 * changePreview, which applies it to the selected project, stores the result if it is a new
 * object, and asks for focus when another tab comes to the front. On loading, a saved record is
 * migrated if its version differs and then merged into the initial state, with the preview of a
 * lost report kept closed. Shells run outside the store, so the actions that drop tabs must end
 * them, as does the clearing of a user's data.
 */
import { useStore } from 'zustand';
import { persist } from 'zustand/middleware';
import { createStore } from 'zustand/vanilla';
import type { Rectangle } from '#bridge/records.ts';
import { registerUserCache } from '../account/clear-user-data.ts';
import { getHost } from '../host.tsx';
import { createScreenRequests, type ScreenRequests } from '../screen-requests.ts';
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
import { createReviewHandoffs, type ReviewHandoffs } from './review-handoffs.ts';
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
import { isStartTab, type WorkspaceTab } from './workspace-tab.ts';

/**
 * Of these fields only those of PageTabRecord are saved; the rest starts anew with each page load.
 */
export interface PageTabStore extends PageTabRecord, ScreenRequests, ReviewHandoffs {
  activeWorkspaceTab: WorkspaceTab;
  /** Raised whenever a start screen is asked for, even if it is shown already. */
  startRequestId: number;
  /**
   * The actions keep "files" in here exactly while filesUnviewedForProjects has entries, so the
   * two must be changed together.
   */
  unviewedTabs: ReadonlySet<WorkspaceTab>;
  filesUnviewedForProjects: ReadonlySet<string>;
  /** The project whose preview is shown. Preview actions apply to it, and do nothing without it. */
  sessionPreviewProjectId: string | null;
  /** Where the preview's browser is on the screen. */
  previewBrowserViewport: Rectangle | null;

  /**
   * Opening the files tab clears the mark of the given project only; without the option the marks
   * of the projects stay.
   */
  setActiveWorkspaceTab(tab: WorkspaceTab, options?: { clearFilesForProjectId?: string }): void;
  toggleWorkspaceSidebar(): void;
  setChatTimelineDetailLevel(level: string): void;
  markTabAsUnviewed(tab: WorkspaceTab, projectId?: string): void;
  /** Shows the page that starts a session, ready for typing. */
  showWorkspaceStart(): void;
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
  /**
   * Also reaches a project that is not selected, so a browser tab can be kept up to date in the
   * background. It never asks for focus.
   */
  updateBrowserPreviewTabIn(projectId: string, tabId: string, patch: Partial<BrowserTab>): void;
  closeSessionPreview(): void;
  removeSessionPreviewProject(projectId: string): void;
}

export const pageTabStore = createStore<PageTabStore>()(
  persist(
    (set, get, store) => {
      // Returning the same object means that nothing has changed; a change must not alter the
      // preview it is given.
      type Change = (preview: SessionPreviewState, projectId: string) => SessionPreviewState;

      function changePreviewOf(projectId: string, change: Change): void {
        const { sessionPreviewByProject: previews } = get();
        // A project without an entry starts from the shared closed preview and gets an entry only
        // once something changes.
        const preview = previews[projectId] ?? CLOSED_PREVIEW;
        const changed = change(preview, projectId);
        // Skipping the set spares subscribers an update, for instance when an unknown tab is
        // selected.
        if (changed === preview) return;
        set({ sessionPreviewByProject: { ...previews, [projectId]: changed } });
      }

      function changePreview(change: Change): void {
        const { sessionPreviewProjectId: projectId } = get();
        if (!projectId) return;
        // Read before the change, since the focus decision below compares the two states.
        const before = selectSessionPreview(get());
        changePreviewOf(projectId, change);
        const { open, activeTabId } = selectSessionPreview(get());
        // Focus is wanted if the preview has just opened or another tab became active. Going from
        // tab a to tab b in an open preview asks for it; new comments in the active tab do not,
        // nor does closing the preview.
        if (open && !(before.open && activeTabId === before.activeTabId)) awaitTabFocus();
      }

      // The two shared parts are spread first, so a field of the same name below would win over
      // theirs.
      return {
        ...createScreenRequests(set, get, store),
        ...createReviewHandoffs(set, get, store),
        activeWorkspaceTab: 'workforce',
        startRequestId: 0,
        workspaceSidebarHidden: false,
        chatTimelineDetailLevel: DEFAULT_TIMELINE_DETAIL_LEVEL,
        unviewedTabs: new Set(),
        filesUnviewedForProjects: new Set(),
        sessionPreviewProjectId: null,
        sessionPreviewByProject: {},
        workspaceReviewHandoffs: [],
        previewBrowserViewport: null,

        setActiveWorkspaceTab(tab, { clearFilesForProjectId } = {}) {
          const state = get();
          // Both sets are copied because the initial ones are used again when user data is
          // cleared; marks added to them directly would come back then.
          const projects = new Set(state.filesUnviewedForProjects);
          const unviewedTabs = new Set(state.unviewedTabs);
          if (tab === 'triggers') unviewedTabs.delete(tab);
          if (tab === 'files') {
            if (clearFilesForProjectId) projects.delete(clearFilesForProjectId);
            // With marks for a and b, clearing a leaves one project and the tab stays marked;
            // clearing b removes the mark.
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
        // Accepts any string: "detailed" is stored as "trajectory", and an unknown level falls
        // back to the default.
        setChatTimelineDetailLevel: (level) =>
          set({ chatTimelineDetailLevel: normalizeTimelineDetailLevel(level) }),
        markTabAsUnviewed(tab, projectId) {
          // A files mark belongs to a project, so one without a project is dropped; other tabs
          // need none.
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
        showWorkspaceStart() {
          get().setActiveWorkspaceTab('workforce');
          get().requestWorkspaceChatFocus();
        },
        setPreviewBrowserViewport: (viewport) => set({ previewBrowserViewport: viewport }),
        setSessionPreviewProject(projectId) {
          // Selecting the same project again must not cancel a focus request that is still
          // waiting.
          if (get().sessionPreviewProjectId === projectId) return;
          // A waiting request was meant for a tab of the previous project.
          stopAwaitingTabFocus();
          set({ sessionPreviewProjectId: projectId });
        },

        toggleSessionPreview: () => changePreview(togglePreview),
        openPreviewTab: (type) =>
          changePreview((preview, projectId) => openTabOfType(preview, type, projectId)),
        addChooserPreviewTab: () =>
          changePreview((preview) => placeTab(preview, makeChooserPreviewTab())),
        // The new tab is given the old one to replace, so the choice lands where the chooser was.
        choosePreviewTabType: (tabId, type) =>
          changePreview((preview, projectId) =>
            placeTab(preview, makePreviewTabOfType(type, projectId), tabOf(preview, tabId)),
          ),
        openFilePreview: (file = null) => changePreview((preview) => openFile(preview, file)),
        openReviewPreview: (target) => changePreview((preview) => openReview(preview, target)),
        // Replaces the whole list, so callers pass the comments that should remain as well.
        updateReviewComments: (tabId, reviewComments) =>
          changePreview((preview) =>
            changeTab(preview, tabId, 'review', (tab) => ({ ...tab, reviewComments })),
          ),
        updateReviewDrafts: (tabId, reviewDrafts) =>
          changePreview((preview) =>
            changeTab(preview, tabId, 'review', (tab) => ({ ...tab, reviewDrafts })),
          ),
        // The first identity for a target stays; a later one for the same target returns the tab
        // unchanged.
        setReviewIdentity: (tabId, identity, targetKey) =>
          changePreview((preview) =>
            changeTab(preview, tabId, 'review', (tab) =>
              pinReviewIdentity(tab, identity, targetKey),
            ),
          ),
        openBrowserPreview(text) {
          const address = normalizeBrowserUrl(text);
          // Text that does not yield an accepted address is ignored without a message.
          if (!address.ok) return;
          changePreview((preview, projectId) => openBrowser(preview, address.url, projectId));
        },
        openAgentTerminalPreview: (agentSourceId, title, chooserTabId) =>
          changePreview((preview) =>
            openAgentTerminal(preview, agentSourceId, title, chooserTabId),
          ),
        // An unknown id returns the preview as it is, so activeTabId cannot come to name a tab
        // that is not there.
        selectSessionPreviewTab: (tabId) =>
          changePreview((preview) =>
            tabOf(preview, tabId) ? { ...preview, activeTabId: tabId } : preview,
          ),
        closeSessionPreviewTab: (tabId) =>
          changePreview((preview) => {
            // Shells are ended before closeTab, because the shellId needed for it is stored only
            // in the tab.
            disposePreviewTerminals(preview.tabs.filter(({ id }) => id === tabId));
            return closeTab(preview, tabId);
          }),
        // The patch is merged at the top level only, so a new navigation has to be complete.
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
          // Leaves the project out of the copy; removed is undefined if it had no preview. Storage
          // takes the missing key as this tab's change and deletes the entry from the saved record
          // too.
          const { [projectId]: removed, ...others } = sessionPreviewByProject;
          disposePreviewTerminals(removed?.tabs ?? []);
          // Sets the state directly, since changePreviewOf can replace an entry but not remove
          // one.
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
      // Passes on the same references that the state holds. Storage compares them shallowly to
      // skip needless writes, so a copy made here would cause a write with every change of the
      // store.
      partialize: (state): PageTabRecord => ({
        workspaceSidebarHidden: state.workspaceSidebarHidden,
        chatTimelineDetailLevel: state.chatTimelineDetailLevel,
        workspaceReviewHandoffs: state.workspaceReviewHandoffs,
        sessionPreviewByProject: state.sessionPreviewByProject,
      }),
      // persist calls this only if the saved version differs from the current one; merge then
      // receives the result.
      migrate: (saved, version) => migratePageTabRecord(saved, version) as PageTabRecord,
      // Saved fields go over the initial state, so the actions and unsaved fields come from
      // current. If the noted report is "/tea.html", the preview showing that file comes back
      // closed, with its tab still in it.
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
  const { activeWorkspaceTab, unviewedTabs, filesUnviewedForProjects } =
    pageTabStore.getInitialState();
  // Merged into the state, so the saved previews remain; without a selected project none of them
  // is shown.
  pageTabStore.setState({
    activeWorkspaceTab,
    unviewedTabs,
    filesUnviewedForProjects,
    sessionPreviewProjectId: null,
    workspaceChatDraftRequest: null,
  });
  // Nobody could see or stop what runs in them.
  const previews = Object.values(getPageTabStore().sessionPreviewByProject);
  // Goes through the previews of all projects, not just the selected one, as shells may run in
  // each.
  disposePreviewTerminals(previews.flatMap(({ tabs }) => tabs));
});

/**
 * Results are compared by reference, so a selector that builds a new object or array on each call
 * looks changed each time.
 */
export function usePageTabStore<Selected>(select: (state: PageTabStore) => Selected): Selected {
  return useStore(pageTabStore, select);
}

/**
 * Returns the one shared CLOSED_PREVIEW if there is no project or no entry, so the result keeps
 * its identity between calls.
 */
export function selectSessionPreview(state: PageTabStore): SessionPreviewState {
  const { sessionPreviewProjectId: projectId, sessionPreviewByProject: previews } = state;
  return (projectId && previews[projectId]) || CLOSED_PREVIEW;
}

function tabOf(preview: SessionPreviewState, tabId: string): PreviewTab | undefined {
  return preview.tabs.find(({ id }) => id === tabId);
}

/**
 * Passes over tabs of other types and terminals without a shellId. The host is asked for only once
 * there is a shell to end.
 */
function disposePreviewTerminals(tabs: PreviewTab[]): void {
  for (const tab of tabs) {
    if (tab.type === 'terminal' && tab.shellId) {
      disposeTerminalEntry(getHost().desktopApi, tab.shellId);
    }
  }
}
