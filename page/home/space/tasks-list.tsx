/*
 * Shows the tasks of a Space's sessions as one flat table, with opening, sharing, deleting and,
 * where it applies, pausing or resuming. A task is paired with the session it came from, because
 * the project column and the opening of a task need both. The pairs are sorted by the hub's shared
 * order and handed to the table, which reads cells, names and menus from a pair through callbacks.
 * Deleting goes through the hub's dialogs, while pausing and resuming act on the run engine's chat
 * store.
 */
import { ListTodo, Pause, Play, Share2, Trash2 } from 'lucide-react';
import { useMemo } from 'react';
import { useTranslation } from 'react-i18next';
import type { GroupedHistoryProject, StoredHistory } from '#api/cloud.ts';
import type { Translate } from '#page/foundation/texts/translation.ts';
import { EmptyState } from '#page/kit/components/empty-state.tsx';
import { toast } from '#page/kit/components/toaster.tsx';
import { continueTask, pauseTask } from '#page/run-engine/control/index.ts';
import { getProjectStore } from '#page/run-engine/projects/index.ts';
import { useHomeHub } from '../home-hub.tsx';
import { HomeHubTable } from '../hub-table.tsx';
import type { MenuAction } from '../item-menu.tsx';
import { formatHubRelativeTime } from '../list-formats.ts';
import { type SortValues, sortItems } from '../list-order.ts';
import { canShareTasks, copyTaskShareLink } from '../share-task.ts';
import { useWorkspaceNavigation } from '../use-workspace-navigation.ts';

interface ListedTask {
  task: StoredHistory;
  session: GroupedHistoryProject;
}

export function SpaceTasksList({ sessions }: { sessions: GroupedHistoryProject[] }) {
  const { t } = useTranslation();
  const { order, dialogs } = useHomeHub();
  const { openTask } = useWorkspaceNavigation();
  // Stands in both for a task without a question and for a session without a name.
  const unnamed = t('layout.new-project');
  // `unnamed` is a dependency because it takes part in sorting by name: after a change of
  // language, rows without a question may belong elsewhere.
  const sorted = useMemo(() => {
    const tasks = sessions.flatMap((session) => session.tasks.map((task) => ({ task, session })));
    return sortItems(tasks, order, sortValues(unnamed));
  }, [sessions, order, unnamed]);
  if (sorted.length === 0) {
    return <EmptyState icon={ListTodo} title={t('dashboard.no-tasks-found')} />;
  }
  return (
    <HomeHubTable
      label={t('layout.tasks-heading')}
      columns={[
        {
          header: t('layout.project-page-tab-project'),
          width: 200,
          // A name of nothing but spaces trims to an empty string, which `??` would keep; `||`
          // moves on to the fallback.
          show: ({ session }) => session.project_name?.trim() || unnamed,
        },
        {
          header: t('layout.home-list-created'),
          width: 104,
          isAtEnd: true,
          // Falls back twice: to the last update if there is no creation time, then to a dash if
          // the formatter returns an empty text.
          show: ({ task }) => formatHubRelativeTime(task.created_at || task.updated_at) || '—',
        },
      ]}
      items={sorted}
      idOf={({ task }) => String(task.id)}
      nameOf={({ task }) => task.question?.trim() || unnamed}
      icon={ListTodo}
      onOpen={({ task, session }) => void openTask(task, session)}
      listActions={({ task }) => [
        ...listControls(task, t),
        ...(canShareTasks
          ? [
              {
                label: t('layout.share'),
                icon: Share2,
                onSelect: () => void copyTaskShareLink(task.task_id),
              },
            ]
          : []),
        {
          label: t('layout.delete'),
          icon: Trash2,
          onSelect: () => dialogs.deleteTask(task),
          isDestructive: true,
        },
      ]}
    />
  );
}

/**
 * The name must be worked out as in `nameOf` above, so that rows are ordered by the text they
 * show.
 */
function sortValues(unnamed: string): SortValues<ListedTask> {
  return {
    name: ({ task }) => task.question?.trim() || unnamed,
    updated: ({ task }) => task.updated_at || task.created_at,
    created: ({ task }) => task.created_at,
  };
}

/** Only for tasks in open sessions: this page can't tell whether others are paused. */
function listControls({ project_id: projectId, task_id: taskId }: StoredHistory, t: Translate) {
  // `getState()` is a snapshot, not a subscription: the status is the one at the time the actions
  // are listed.
  const chat = getProjectStore().getActiveChatStore(projectId);
  const status = chat?.getState().tasks[taskId]?.status;
  // A session without a chat store, a task it doesn't hold and a task in another state get an
  // empty list, which adds nothing when spread into the menu.
  if (!chat || (status !== 'running' && status !== 'pause')) return [];
  const isPaused = status === 'pause';
  const action: MenuAction = {
    label: t(isPaused ? 'layout.resume' : 'layout.pause'),
    icon: isPaused ? Play : Pause,
    onSelect() {
      const shown = { projectId, taskId, chat };
      (isPaused ? continueTask(shown) : pauseTask(shown)).catch(() =>
        toast.error(t(isPaused ? 'chat.resume-task-failed' : 'chat.pause-task-failed')),
      );
    },
  };
  return [action];
}
