/*
 * Assembles the sidebar: the links to the screens, the list of sessions, and the dialogs and
 * command palette that go with them. It mostly connects hooks with components. The pinned ids go
 * into the session rows, and what a user picks in a row goes back to the pinning hook or to the
 * dialogs.
 */
import { useEffect } from 'react';
import { useTranslation } from 'react-i18next';
import { useAppCommand } from '#page/foundation/app-command.ts';
import { useSpaceStore } from '#page/foundation/spaces/space-store.ts';
import { useWorkingFolder } from '#page/foundation/spaces/working-folder.ts';
import { usePageTabStore } from '#page/foundation/tabs/page-tab-store.ts';
import { SidebarPanel, SidebarSeparator } from '#page/kit/components/sidebar.tsx';
import { useProjectStore } from '#page/run-engine/projects/index.ts';
import { goToSession, reopenLastSession } from '../session/open-session.ts';
import { CommandPalette, useCommandPalette } from './command-palette.tsx';
import { useEndOrDeleteDialogs } from './end-or-delete-dialogs.tsx';
import { usePinnedSessions } from './pinned-sessions.ts';
import { SessionList } from './session-list.tsx';
import { useSessionRows } from './session-rows.ts';
import { SpaceNavigation } from './space-navigation.tsx';

/** The screens and sessions of the active Space. */
export function SpaceSidebar() {
  const { t } = useTranslation();
  const dispatch = useAppCommand();
  const space = useSpaceStore(({ spaces, activeSpaceId }) => spaces[activeSpaceId ?? '']);
  const tab = usePageTabStore((state) => state.activeWorkspaceTab);
  // Can still be set while another screen is shown, so the list gets it just on the two session
  // tabs. Elsewhere no row is marked as active.
  const activeProjectId = useProjectStore((state) => state.activeProjectId);
  const [pinnedIds, togglePinned] = usePinnedSessions();
  const sessions = useSessionRows(pinnedIds);
  // The hook hands out its dialogs as well, and they have to be rendered below for its two
  // functions to show anything.
  const { askToEnd, askToDelete, dialogs } = useEndOrDeleteDialogs();
  const palette = useCommandPalette();
  useWorkingFolder(space);
  // Runs when the sidebar mounts, and not again when the active Space changes.
  useEffect(reopenLastSession, []);

  return (
    <SidebarPanel ariaLabel={t('layout.workspace-tab')}>
      <SpaceNavigation space={space} />
      <SidebarSeparator />
      <SessionList
        sessions={sessions}
        activeSessionId={tab === 'project' || tab === 'new-project' ? activeProjectId : null}
        onSessionClick={goToSession}
        onPinSession={togglePinned}
        onEndSession={askToEnd}
        onDeleteSession={askToDelete}
        onNewSession={() => dispatch('new-project')}
        newSessionActive={tab === 'new-project'}
      />
      {dialogs}
      <CommandPalette {...palette} />
    </SidebarPanel>
  );
}
