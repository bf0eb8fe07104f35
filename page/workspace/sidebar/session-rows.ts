import { useMemo } from 'react';
import { useTranslation } from 'react-i18next';
import type { ProjectMeta } from '#page/foundation/spaces/space-records.ts';
import { useSpaceStore } from '#page/foundation/spaces/space-store.ts';
import type { ChatTask } from '#page/run-engine/chat/index.ts';
import {
  activeTaskOf,
  getProjectStore,
  type NavLead,
  resolveSessionNavLead,
  useProjectStore,
} from '#page/run-engine/projects/index.ts';
import { isListedSession, sessionTitle } from '../session/session-content.ts';

export interface SessionListItem {
  id: string;
  title: string;
  lead: NavLead;
  source?: ChatTask['source'];
  pinned: boolean;
  /** The user has ended it. */
  achieved: boolean;
}

const NO_SESSIONS: ProjectMeta[] = [];

/** The sessions of the active Space, newest first. */
export function useSessionRows(pinnedIds: ReadonlySet<string>): SessionListItem[] {
  const { t } = useTranslation();
  const sessions = useSpaceStore(({ activeSpaceId, getProjectsForSpace }) =>
    activeSpaceId ? getProjectsForSpace(activeSpaceId) : NO_SESSIONS,
  );
  const leads = useProjectStore((state) => state.navLeadByProjectId);
  // Chats aren't subscribed to: a change of their content changes the session's lead or the
  // project.
  const projects = useProjectStore((state) => state.projects);

  // biome-ignore lint/correctness/useExhaustiveDependencies: the chats are read through the sessions.
  return useMemo(
    () =>
      sessions.filter(isListedSession).map((session) => {
        const achieved = session.metadata?.status === 'completed';
        return {
          id: session.id,
          title: sessionTitle(session.name, t),
          lead: resolveSessionNavLead(leads[session.id], achieved),
          source: activeTaskOf(getProjectStore().getActiveChatStore(session.id))?.source,
          pinned: pinnedIds.has(session.id),
          achieved,
        };
      }),
    [sessions, leads, projects, pinnedIds, t],
  );
}
