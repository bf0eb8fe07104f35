import { type ReactNode, useLayoutEffect } from 'react';
import { useTranslation } from 'react-i18next';
import { useAuthStore } from '#page/foundation/account/auth-store.ts';
import { getSpaceStore, useSpaceStore } from '#page/foundation/spaces/space-store.ts';
import {
  getPageTabStore,
  usePageTabStore,
  type WorkspaceTab,
} from '#page/foundation/tabs/page-tab-store.ts';
import { FILL_COLUMN_CLASS } from '#page/kit/components/shell-layout.ts';
import { SidebarLayout } from '#page/kit/components/sidebar-layout.tsx';
import { WORKSPACE_BACKGROUNDS } from '#page/kit/components/workspace-background.tsx';
import {
  getProjectStore,
  useActiveChat,
  useProjectStore,
} from '#page/run-engine/projects/project-store.ts';
import { useAutomationsView } from './automations-view.ts';
import { useAgentBrowsers } from './browser-views/agent-browsers.ts';
import { BrowserPreviewHosts } from './browser-views/browser-preview-hosts.tsx';
import { useKeptDrafts } from './kept-drafts.ts';
import { laterScreens } from './later-screens.ts';
import { openSession } from './session/open-session.ts';
import { ProjectSessionPage } from './session/session-page.tsx';
import { useSharedSession } from './session/shared-session.ts';
import { AllSessionsList } from './sidebar/all-sessions-list.tsx';
import { SpaceSidebar } from './sidebar/space-sidebar.tsx';
import { WorkspaceStartComposer } from './start/workspace-start-composer.tsx';

const { Files, Automations, Dispatch, SessionPreview } = laterScreens;

/** The sessions and screens of the active Space. */
export default function WorkspacePage() {
  const tab = usePageTabStore((state) => state.activeWorkspaceTab);
  const isSidebarHidden = usePageTabStore((state) => state.workspaceSidebarHidden);
  const automations = useAutomationsView();
  useKeptDrafts();
  useSessionGuard(tab);
  useSharedSession();
  useAgentBrowsers();

  const screens: Record<WorkspaceTab, ReactNode> = {
    workforce: <WorkspaceStartComposer />,
    project: <ProjectSessionPage />,
    'new-project': <ProjectSessionPage isNewProject />,
    files: Files && <Files />,
    triggers: Automations && <Automations {...automations} />,
    dispatch: Dispatch && <Dispatch />,
    runs: <SessionRuns />,
  };
  const hasBackground = tab === 'workforce' || tab === 'project' || tab === 'new-project';
  return (
    <SidebarLayout
      sidebar={<SpaceSidebar />}
      sidebarHidden={isSidebarHidden}
      overlay={SessionPreview && <BrowserPreviewHosts />}
    >
      {hasBackground ? (
        <OverBackground>{screens[tab]}</OverBackground>
      ) : (
        <main className={FILL_COLUMN_CLASS}>{screens[tab]}</main>
      )}
    </SidebarLayout>
  );
}

function OverBackground({ children }: { children: ReactNode }) {
  const chosen = useAuthStore((state) => state.workspaceMainBackground);
  const { Pattern } = WORKSPACE_BACKGROUNDS.find(({ id }) => id === chosen) ?? {};
  return (
    <main className={`${FILL_COLUMN_CLASS} relative isolate`}>
      {Pattern && <Pattern />}
      <div className={`${FILL_COLUMN_CLASS} relative`}>{children}</div>
    </main>
  );
}

const SCREENS_OF_A_SESSION: WorkspaceTab[] = ['project', 'files', 'runs'];

/** A screen that shows a session gets one, and whoever asks for a screen that isn't there a start. */
function useSessionGuard(tab: WorkspaceTab): void {
  const activeProjectId = useProjectStore((state) => state.activeProjectId);
  const activeSpaceId = useSpaceStore((state) => state.activeSpaceId);
  useLayoutEffect(() => {
    const isMissing =
      (tab === 'files' && !Files) ||
      (tab === 'triggers' && !Automations) ||
      (tab === 'dispatch' && !Dispatch);
    if (isMissing) getPageTabStore().setActiveWorkspaceTab('workforce');
    if (isMissing || activeProjectId || !SCREENS_OF_A_SESSION.includes(tab)) return;
    const { getProjectsForSpace, lastVisitedProjectBySpace } = getSpaceStore();
    const sessions = activeSpaceId ? getProjectsForSpace(activeSpaceId) : [];
    const lastVisited = lastVisitedProjectBySpace[activeSpaceId ?? ''];
    const session = sessions.find(({ id }) => id === lastVisited) ?? sessions[0];
    if (!session) getPageTabStore().setActiveWorkspaceTab('workforce');
    else void openSession(session.id, tab);
  }, [tab, activeProjectId, activeSpaceId]);
}

/** The tasks of the active session. */
function SessionRuns() {
  const { t } = useTranslation();
  const tasks = useActiveChat((chat) => chat?.tasks) ?? {};
  const activeTaskId = useActiveChat((chat) => chat?.activeTaskId ?? null);
  const chat = () => getProjectStore().getActiveChatStore()?.getState();
  return (
    <AllSessionsList
      tasks={tasks}
      activeSessionId={activeTaskId}
      onSelectSession={(taskId) => {
        chat()?.setActiveTaskId(taskId);
        getPageTabStore().setActiveWorkspaceTab('project');
      }}
      onDeleteSession={(taskId) => {
        if (!window.confirm(t('layout.delete-task-confirmation'))) return;
        chat()?.removeTask(taskId);
        if (taskId === activeTaskId) getPageTabStore().setActiveWorkspaceTab('workforce');
      }}
    />
  );
}
