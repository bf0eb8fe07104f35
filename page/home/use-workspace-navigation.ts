/*
 * Takes the user from the home page to the workspace at `/` and sets the stores so that it shows
 * the wanted Space, session, task or trigger. A session known only from the history first gets an
 * entry in the Space store. Opening a task builds on opening its session, then loads the task if
 * it is an older one and selects it.
 */
import { useNavigate } from 'react-router';
import type { CloudTrigger } from '#api/automations.ts';
import type { GroupedHistoryProject, StoredHistory } from '#api/cloud.ts';
import { parseServerTime } from '#page/foundation/spaces/space-records.ts';
import { getSpaceStore } from '#page/foundation/spaces/space-store.ts';
import { getPageTabStore } from '#page/foundation/tabs/page-tab-store.ts';
import { getProjectStore, showSpace } from '#page/run-engine/projects/index.ts';
import { useHomeHub } from './home-hub.tsx';

/** Navigation from the home page into the workspace. */
export function useWorkspaceNavigation() {
  const navigate = useNavigate();
  const { openSession } = useHomeHub().sessionScreen;

  // The page changes without waiting for the session to open; the promise is returned so that
  // `openTask` can wait for it.
  function showSession(session: GroupedHistoryProject): Promise<void> {
    listSession(session);
    const opening = openSession(session.project_id);
    void navigate('/');
    return opening;
  }

  return {
    openWorkspace(spaceId: string) {
      showSpace(spaceId);
      void navigate('/');
    },
    openSession: (session: GroupedHistoryProject) => void showSession(session),
    /** Opens its session, at the task. */
    async openTask({ task_id: taskId }: StoredHistory, session: GroupedHistoryProject) {
      const { project_id: projectId } = session;
      await showSession(session);
      await getProjectStore().loadOlderTasks(projectId, [taskId]);
      // During the two waits the user may have gone to another session, which must not be
      // disturbed by a selection or a scroll request.
      if (getProjectStore().activeProjectId !== projectId) return;
      // Read only after the loading, since an earlier snapshot would lack the tasks that it added.
      const chat = getProjectStore().getActiveChatStore(projectId)?.getState();
      if (!chat?.tasks[taskId]) return;
      chat.setActiveTaskId(taskId);
      getPageTabStore().setScrollToTurnRequest({ projectId, taskId });
    },
    openAutomation({ id, space_id, project_id, name, updated_at }: CloudTrigger) {
      if (space_id) getSpaceStore().setActiveSpace(space_id);
      if (project_id) {
        // The automation's name and last change stand in for those of the session; they count only
        // if the session has no entry yet.
        listSession({ project_id, space_id, project_name: name, latest_task_date: updated_at });
      }
      // Without a project this passes null, so that the session shown before doesn't stay active.
      getProjectStore().setActiveProject(project_id ?? null);
      getPageTabStore().setActiveWorkspaceTab('triggers');
      getPageTabStore().requestSelectTrigger(id);
      void navigate('/');
    },
  };
}

type SessionEntry = Pick<
  GroupedHistoryProject,
  'project_id' | 'space_id' | 'project_name' | 'latest_task_date'
>;

/** A session that its Space doesn't list needs an entry there before it can be opened. */
function listSession(session: SessionEntry): void {
  const { project_id: id, space_id, project_name, latest_task_date } = session;
  const spaceId = space_id ?? getSpaceStore().activeSpaceId;
  // An existing entry is left as it is, and without a Space there is nowhere to put a new one.
  if (!spaceId || getProjectStore().getProjectById(id)) return;
  const usedAt = parseServerTime(latest_task_date);
  getSpaceStore().upsertProjectMetas([
    {
      id,
      spaceId,
      name: project_name ?? '',
      status: 'active',
      mode: null,
      workdirMode: null,
      createdAt: usedAt,
      updatedAt: usedAt,
    },
  ]);
}
