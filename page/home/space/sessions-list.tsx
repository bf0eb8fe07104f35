/*
 * Shows the sessions of a Space as a table with their tasks, their automations and one time. The
 * hub's order decides both how the rows are sorted and which time the last column has. Sessions
 * and automations arrive separately, so the rows can be shown before the automations are known.
 * Opening, renaming and deleting are left to the navigation and the dialogs.
 */
import { MessagesSquare, Pencil, Trash2 } from 'lucide-react';
import { useMemo } from 'react';
import { useTranslation } from 'react-i18next';
import type { CloudTrigger } from '#api/automations.ts';
import type { GroupedHistoryProject } from '#api/cloud.ts';
import { EmptyState } from '#page/kit/components/empty-state.tsx';
import { useHomeHub } from '../home-hub.tsx';
import { HomeHubTable } from '../hub-table.tsx';
import { formatCompactCount, formatHubRelativeTime } from '../list-formats.ts';
import { type SortValues, sortItems, type Time, toTimestamp } from '../list-order.ts';
import { useWorkspaceNavigation } from '../use-workspace-navigation.ts';

interface SpaceSessionsListProps {
  sessions: GroupedHistoryProject[];
  /** Undefined until they are known. */
  automations: CloudTrigger[] | undefined;
}

export function SpaceSessionsList({ sessions, automations }: SpaceSessionsListProps) {
  const { t } = useTranslation();
  const { order, dialogs } = useHomeHub();
  const { openSession } = useWorkspaceNavigation();
  // Takes part in the sorting as well as the display, so a change of language sorts the list
  // again.
  const unnamed = t('layout.new-project');
  const sorted = useMemo(
    () => sortItems(sessions, order, sortValues(unnamed)),
    [sessions, order, unnamed],
  );
  // When sorted by name, the column shows the last update.
  const isByCreation = order.sortBy === 'created';
  if (sorted.length === 0) {
    return <EmptyState icon={MessagesSquare} title={t('dashboard.no-projects-found')} />;
  }
  return (
    <HomeHubTable
      label={t('layout.projects')}
      columns={[
        {
          header: t('layout.tasks-heading'),
          width: 72,
          isAtEnd: true,
          show: ({ task_count }) => formatCompactCount(task_count),
        },
        {
          header: t('layout.triggers'),
          width: 72,
          isAtEnd: true,
          // Matches by session alone, whatever Space the automation was recorded in. An empty list
          // gives a count of none, and the dash is kept for a list that isn't known.
          show: ({ project_id }) =>
            automations
              ? formatCompactCount(
                  automations.filter((one) => one.project_id === project_id).length,
                )
              : '—',
        },
        // The time by which the list is sorted.
        {
          header: t(isByCreation ? 'layout.home-list-created' : 'layout.home-list-updated'),
          width: 104,
          isAtEnd: true,
          show: (session) =>
            formatHubRelativeTime(isByCreation ? startTimeOf(session) : session.latest_task_date) ||
            '—',
        },
      ]}
      items={sorted}
      idOf={({ project_id }) => project_id}
      nameOf={({ project_name }) => project_name?.trim() || unnamed}
      icon={MessagesSquare}
      onOpen={openSession}
      listActions={(session) => [
        {
          label: t('layout.rename-project'),
          icon: Pencil,
          onSelect: () => dialogs.renameSession(session),
        },
        {
          label: t('layout.delete'),
          icon: Trash2,
          onSelect: () => dialogs.deleteSession(session),
          isDestructive: true,
        },
      ]}
    />
  );
}

function sortValues(unnamed: string): SortValues<GroupedHistoryProject> {
  return {
    // The same fallback as in nameOf above, so unnamed sessions are sorted under the name that the
    // user sees.
    name: ({ project_name }) => project_name?.trim() || unnamed,
    updated: ({ latest_task_date }) => latest_task_date,
    created: startTimeOf,
  };
}

/** A session begins with its first task. */
function startTimeOf({ tasks, latest_task_date }: GroupedHistoryProject): Time {
  // Filtering by Boolean drops times of 0 or NaN, which would otherwise spoil the minimum: 0, 300
  // and 200 give 200.
  const times = tasks.map(({ created_at }) => toTimestamp(created_at)).filter(Boolean);
  // Math.min without arguments is Infinity, hence the check. A session without tasks has only its
  // latest date to go by, which for one without history is the project's last update.
  return times.length > 0 ? Math.min(...times) : latest_task_date;
}
