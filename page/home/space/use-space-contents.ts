/*
 * Gathers what a Space contains from the Space store, the history query and the automations. Store
 * and history are merged into one list of sessions, and the automations are narrowed to those that
 * the project index assigns to this Space. An effect also starts a sync of the Space's projects if
 * the store asks for one; what that writes to the store comes back through the subscriptions.
 */
import { useEffect, useMemo } from 'react';
import { useAutomations } from '#page/automations/index.ts';
import type { Space } from '#page/foundation/spaces/space-records.ts';
import { getSpaceStore, useSpaceStore } from '#page/foundation/spaces/space-store.ts';
import { listSpaceSessions, spaceOfAutomation } from '../space-sessions.ts';
import { useSpaceHistory } from '../use-history.ts';

/** The sessions, tasks and automations of a Space, as far as they are known. */
export function useSpaceContents(space: Space) {
  const spaceId = space.id;
  const history = useSpaceHistory(space);
  const projectsBySpaceId = useSpaceStore((state) => state.projectsBySpaceId);
  const projectIdIndex = useSpaceStore((state) => state.projectIdIndex);
  const { automations: all, ...loading } = useAutomations();

  useEffect(() => {
    const { shouldSyncProjects, syncProjectsFromServer } = getSpaceStore();
    if (shouldSyncProjects(spaceId)) void syncProjectsFromServer(spaceId);
  }, [spaceId]);

  const sessions = useMemo(
    () => listSpaceSessions(spaceId, { projectsBySpaceId, projectIdIndex }, history.sessions),
    [spaceId, projectsBySpaceId, projectIdIndex, history.sessions],
  );
  // Stays undefined while there are no automations to filter, so that callers can tell this from
  // an empty list.
  const list = useMemo(
    () => all?.filter((one) => spaceOfAutomation(one, projectIdIndex) === spaceId),
    [all, spaceId, projectIdIndex],
  );
  return { sessions, history, automations: { list, ...loading } };
}
