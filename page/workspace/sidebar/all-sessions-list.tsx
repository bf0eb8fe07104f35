/*
 * Lists the tasks that have content, below a header whose button leads back to the workforce tab.
 * The tasks are turned into the rows that SessionItemList takes, with the highest id number first,
 * and a hint is shown if none are left. Clicks and deletions go to the caller's handlers with the
 * id of the task.
 */
import { ArrowLeft } from 'lucide-react';
import { useTranslation } from 'react-i18next';
import { usePageTabStore } from '#page/foundation/tabs/page-tab-store.ts';
import { joinClassNames } from '#page/kit/components/class-names.ts';
import { RowHeader } from '#page/kit/components/row-header.tsx';
import { FILL_COLUMN_CLASS } from '#page/kit/components/shell-layout.ts';
import type { ChatTask } from '#page/run-engine/chat/task/task-types.ts';
import { navLeadForTask } from '#page/run-engine/projects/nav-lead.ts';
import { TooltipButton } from '../tooltip-button.tsx';
import { SessionItemList } from './session-item-list.tsx';
import { hasTaskContent } from './session-rows.ts';

interface Props {
  className?: string;
  tasks: Record<string, ChatTask>;
  activeSessionId: string | null;
  onSelectSession: (taskId: string) => void;
  onDeleteSession: (taskId: string) => void;
}

/** Every task of the active session. */
export function AllSessionsList({
  className,
  tasks,
  activeSessionId,
  onSelectSession,
  onDeleteSession,
}: Props) {
  const { t } = useTranslation();
  const showTab = usePageTabStore((state) => state.setActiveWorkspaceTab);
  // The record's key serves as the row's id, and is what the handlers receive. A summary of
  // nothing but spaces counts as missing and gives the untitled label. Pinned and achieved have
  // fixed values, since the row's type is shared with the list of sessions, and nothing here sets
  // them.
  const rows = Object.entries(tasks)
    .filter(([, task]) => hasTaskContent(task))
    .map(([id, task]) => ({
      id,
      title: task.summaryTask.trim() || t('layout.sessions-untitled'),
      lead: navLeadForTask(task),
      source: task.source,
      pinned: false,
      achieved: false,
    }))
    .sort((one, other) => parseTaskNumber(other.id) - parseTaskNumber(one.id));
  return (
    <div className={joinClassNames(FILL_COLUMN_CLASS, className)}>
      <RowHeader
        leading={
          <TooltipButton
            label={t('layout.back-to-workspace-tooltip')}
            tooltip={{ side: 'bottom' }}
            onClick={() => showTab('workforce')}
          >
            <ArrowLeft aria-hidden className="rtl:-scale-x-100" />
          </TooltipButton>
        }
        title={t('layout.sessions-full-title')}
      />
      <div className="min-h-0 flex-1 overflow-y-auto p-4">
        <div className="mx-auto max-w-[800px]">
          {rows.length === 0 ? (
            <p className="text-ds-ink-muted-default">{t('layout.sessions-create-task-hint')}</p>
          ) : (
            <SessionItemList
              sessions={rows}
              panelListHover
              {...{ activeSessionId, onDeleteSession }}
              onSessionClick={onSelectSession}
            />
          )}
        </div>
      </div>
    </div>
  );
}

/** The time at which the task was made, as its id tells. */
function parseTaskNumber(taskId: string): number {
  // Reads the leading digits and ignores the rest, so "1700-5" gives 1700. An id without leading
  // digits gives NaN, which turns into 0: such tasks come last, and the subtraction in the sort
  // always has numbers to work with. Tasks with equal numbers keep their order, as the sort is
  // stable.
  return Number.parseInt(taskId, 10) || 0;
}
