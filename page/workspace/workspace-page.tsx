import { type ReactNode, useEffect, useLayoutEffect, useRef } from 'react';
import { useTranslation } from 'react-i18next';
import { useLocation, useSearchParams } from 'react-router';
import { useAutomationsView } from '#page/automations/index.ts';
import { FolderBrowser } from '#page/files/index.ts';
import { useAuthStore } from '#page/foundation/account/auth-store.ts';
import { isHomeOrSettingsPath } from '#page/foundation/navigation-state.ts';
import { useSpaceStore } from '#page/foundation/spaces/space-store.ts';
import { getPageTabStore, usePageTabStore } from '#page/foundation/tabs/page-tab-store.ts';
import type { WorkspaceTab } from '#page/foundation/tabs/workspace-tab.ts';
import { FILL_COLUMN_CLASS } from '#page/kit/components/shell-layout.ts';
import { SidebarLayout } from '#page/kit/components/sidebar-layout.tsx';
import { WORKSPACE_BACKGROUNDS } from '#page/kit/components/workspace-background.tsx';
import { useProjectStore } from '#page/run-engine/projects/index.ts';
import { useAgentBrowsers } from './browser-views/agent-browsers.ts';
import { BrowserPreviewHosts } from './browser-views/browser-preview-hosts.tsx';
import { useDraftsAfterReload } from './drafts/drafts-after-reload.ts';
import { Automations, DispatchPanel } from './screens.ts';
import { AllSessionsList } from './session/all-sessions-list.tsx';
import { findSessionToShow, goToSession, openSession } from './session/open-session.ts';
import { ProjectSessionPage } from './session/session-page.tsx';
import { SharedTaskLink } from './session/shared-task-link.tsx';
import { SpaceSidebar } from './sidebar/space-sidebar.tsx';
import { WorkspaceStartComposer } from './start/workspace-start-composer.tsx';

/** The sessions and screens of the active Space. */
export default function WorkspacePage() {
  const tab = usePageTabStore((state) => state.activeWorkspaceTab);
  const isSidebarHidden = usePageTabStore((state) => state.workspaceSidebarHidden);
  const automations = useAutomationsView();
  const hasSharedTask = useSearchParams()[0].has('share_token');
  useDraftsAfterReload();
  useSessionGuard(tab);
  useAgentBrowsers();
  const hasComposer = tab === 'workforce' || tab === 'project' || tab === 'new-project';
  useReturn(hasComposer);

  const screens: Record<WorkspaceTab, ReactNode> = {
    workforce: <WorkspaceStartComposer />,
    project: <ProjectSessionPage />,
    'new-project': <ProjectSessionPage isNewProject />,
    files: <FilesScreen />,
    triggers: <Automations {...automations} onOpenSession={goToSession} />,
    dispatch: <DispatchPanel />,
    runs: <AllSessionsList />,
  };
  return (
    <SidebarLayout
      sidebar={<SpaceSidebar />}
      sidebarHidden={isSidebarHidden}
      overlay={<BrowserPreviewHosts />}
    >
      {hasSharedTask && <SharedTaskLink />}
      {hasComposer ? (
        <OverBackground>{screens[tab]}</OverBackground>
      ) : (
        <main className={FILL_COLUMN_CLASS}>{screens[tab]}</main>
      )}
    </SidebarLayout>
  );
}

function FilesScreen() {
  const { t } = useTranslation();
  return (
    <>
      {/* The title that is seen goes with the list of files, which the user can hide. */}
      <h1 className="sr-only">{t('layout.files-tab')}</h1>
      <FolderBrowser />
    </>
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

/** The workspace stays while the user is on the home page, where the keyboard was last. */
function useReturn(hasComposer: boolean): void {
  const isHidden = isHomeOrSettingsPath(useLocation().pathname);
  const wasHidden = useRef(isHidden);
  useEffect(() => {
    const isBack = wasHidden.current && !isHidden;
    wasHidden.current = isHidden;
    if (isBack && hasComposer && document.activeElement === document.body) {
      getPageTabStore().requestWorkspaceChatFocus();
    }
  }, [isHidden, hasComposer]);
}

const SESSION_TABS: WorkspaceTab[] = ['project', 'files', 'runs', 'triggers'];

/** Opens a session for screens that need one, or shows the start page if the Space has none. */
function useSessionGuard(tab: WorkspaceTab): void {
  const activeProjectId = useProjectStore((state) => state.activeProjectId);
  const activeSpaceId = useSpaceStore((state) => state.activeSpaceId);
  useLayoutEffect(() => {
    if (activeProjectId || !SESSION_TABS.includes(tab)) return;
    const session = findSessionToShow(activeSpaceId);
    if (session) void openSession(session.id, tab);
    // Automations can be looked at without one.
    else if (tab !== 'triggers') getPageTabStore().setActiveWorkspaceTab('workforce');
  }, [tab, activeProjectId, activeSpaceId]);
}
