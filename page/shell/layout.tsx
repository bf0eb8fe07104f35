/*
 * Frames the signed-in screens and keeps the background work that they share running while it is
 * mounted. watchReadiness updates the stores, useIsBlocked reads them, and the result decides
 * between the install screen and the routed one. The effects don't depend on that choice, so
 * blocking the page doesn't stop them. Once the backend answers, skills are read and outstanding
 * deletions of Spaces are finished.
 */
import { useEffect } from 'react';
import { Outlet, useLocation } from 'react-router';
import { isNewUser } from '#page/foundation/account/auth-record.ts';
import { useAuthStore } from '#page/foundation/account/auth-store.ts';
import { useHost } from '#page/foundation/host.tsx';
import {
  installationStore,
  useInstallationStore,
} from '#page/foundation/installation/installation-store.ts';
import { isHomeOrSettingsPath } from '#page/foundation/navigation-state.ts';
import { holdPreviewRoot } from '#page/foundation/preview-roots.ts';
import { finishDeletions } from '#page/foundation/spaces/deleted-workspaces.ts';
import { getSpaceStore, useSpaceStore } from '#page/foundation/spaces/space-store.ts';
import { watchUpdates } from '#page/foundation/updates/watch-updates.ts';
import { Contained } from '#page/kit/components/contained.tsx';
import { useProjectStore } from '#page/run-engine/projects/index.ts';
import { createSkillsReader } from '#page/skills/index.ts';
import { InstallFailureDialog } from './installation/install-failure-dialog.tsx';
import { InstallScreen } from './installation/install-screen.tsx';
import { watchReadiness } from './installation/readiness.ts';
import { MarkdownLinks } from './markdown-links.tsx';
import { prepareScreens } from './prepare-screens.ts';
import { SettingsOpenRedirect } from './redirects.tsx';
import { TopBar } from './top-bar.tsx';
import { useSpaces } from './use-spaces.ts';

/** Surrounds every screen of a signed-in user, and blocks them until the backend is ready. */
export default function Layout() {
  const host = useHost();
  const { pathname } = useLocation();
  const isBlocked = useIsBlocked();

  useEffect(() => {
    // Made once for each run of the effect, so repeated calls of onReady after backend restarts
    // share one reader.
    const readSkills = createSkillsReader();
    const onReady = () => {
      void readSkills();
      // Read when the backend answers and not while rendering, as the active Space may have
      // changed by then.
      const { activeSpaceId, getSpaceById } = getSpaceStore();
      // After a sign-in, nobody knows yet which Spaces there are.
      if (activeSpaceId) void finishDeletions((spaceId) => getSpaceById(spaceId) !== null);
    };
    // The returned function is the effect's cleanup, so the watching stops when the layout
    // unmounts or the host changes.
    return watchReadiness({ host, installation: installationStore, onReady });
  }, [host]);
  useEffect(() => host.desktopIpc && watchUpdates(host.desktopIpc), [host]);
  useEffect(prepareScreens, []);
  useActiveSpacePreviews();
  useSpaces();

  return (
    <MarkdownLinks>
      <div className="flex h-dvh flex-col overflow-hidden">
        {(pathname === '/' || isHomeOrSettingsPath(pathname)) && (
          <div inert={isBlocked} className="shrink-0 transition-opacity inert:opacity-40">
            <TopBar />
          </div>
        )}
        <SettingsOpenRedirect />
        <div className="flex min-h-0 flex-1 flex-col">
          {/* The top bar leads to the other screens. */}
          <Contained of={pathname}>{isBlocked ? <InstallScreen /> : <Outlet />}</Contained>
          <InstallFailureDialog />
        </div>
      </div>
    </MarkdownLinks>
  );
}

/**
 * One condition is enough to block. For example, a new user whose backend is ready and whose
 * initState is 'done' stays on the install screen until isNewUser turns false. The selectors
 * return booleans, so new log lines alone don't render the layout again.
 */
function useIsBlocked(): boolean {
  const isInstalling = useInstallationStore((it) => it.isVisible && it.state !== 'completed');
  const isBackendReady = useInstallationStore((it) => it.isBackendReady);
  const isStarted = useAuthStore(({ initState }) => initState === 'done');
  const isFirstRun = useAuthStore(isNewUser);
  return isInstalling || !isBackendReady || !isStarted || isFirstRun;
}

/** Allows previews of files in the active Space's folder. */
function useActiveSpacePreviews(): void {
  const projectId = useProjectStore(({ activeProjectId }) => activeProjectId);
  const folder = useSpaceStore(({ spaces, activeSpaceId, projectIdIndex }) => {
    // The Space of the active project goes before the active Space. If the project belongs to
    // Space A while B is active, A's folder is used; a project missing from the index falls back
    // to B.
    const spaceId = projectIdIndex[projectId ?? ''] ?? activeSpaceId;
    return spaces[spaceId ?? '']?.rootPath;
  });
  // What holdPreviewRoot returns serves as the cleanup, which React runs before it holds another
  // folder.
  useEffect(() => (folder ? holdPreviewRoot(folder) : undefined), [folder]);
}
