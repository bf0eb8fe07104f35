/*
 * Shows the active session's tasks, newest first, under a header with a way back. The rows are
 * rebuilt on each render from the active chat's tasks, leaving out those without content. A click
 * makes the task active in the chat store and turns to the project tab, while a deletion asks for
 * confirmation first. Without an active chat the list is empty and a hint appears.
 */
import { ArrowLeft } from 'lucide-react';
import { useTranslation } from 'react-i18next';
import { usePageTabStore } from '#page/foundation/tabs/page-tab-store.ts';
import { TooltipButton } from '#page/kit/components/icon-button.tsx';
import { RowHeader } from '#page/kit/components/row-header.tsx';
import { FILL_COLUMN_CLASS } from '#page/kit/components/shell-layout.ts';
import { getProjectStore, navLeadForTask, useActiveChat } from '#page/run-engine/projects/index.ts';
import { SessionItemList } from '../sidebar/session-list.tsx';
import { hasTaskContent } from './session-content.ts';

/** Lists the tasks of the active session, to open or delete them. */
export function AllSessionsList() {
  const { t } = useTranslation();
  const tasks = useActiveChat((chat) => chat?.tasks);
  const activeTaskId = useActiveChat((chat) => chat?.activeTaskId);
  const showTab = usePageTabStore((state) => state.setActiveWorkspaceTab);
  // Looked up at the moment of a click, so that a handler acts on the chat that is active then.
  const chat = () => getProjectStore().getActiveChatStore()?.getState();
  // With no chat, `tasks` is undefined and there are no rows. `hasTaskContent` drops the unused
  // task that a new session starts with.
  const rows = Object.entries(tasks ?? {})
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
    <div className={FILL_COLUMN_CLASS}>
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
        isPageTitle
      />
      <div className="min-h-0 flex-1 overflow-y-auto p-4">
        <div className="mx-auto max-w-[800px]">
          {rows.length === 0 ? (
            <p className="text-ds-ink-muted-default">{t('layout.sessions-create-task-hint')}</p>
          ) : (
            <SessionItemList
              sessions={rows}
              activeSessionId={activeTaskId}
              panelListHover
              onSessionClick={(taskId) => {
                chat()?.setActiveTaskId(taskId);
                showTab('project');
              }}
              onDeleteSession={(taskId) => {
                // Declining leaves both the task and the tab as they are.
                if (!window.confirm(t('layout.delete-task-confirmation'))) return;
                chat()?.removeTask(taskId);
                // `activeTaskId` is still the value from the last render, so this holds if the
                // removed task was the active one.
                if (taskId === activeTaskId) showTab('workforce');
              }}
            />
          )}
        </div>
      </div>
    </div>
  );
}

/** Task ids start with their creation time. */
function parseTaskNumber(taskId: string): number {
  // Reads the leading digits only, so "1700-2" gives 1700. An id without any gives 0 instead of
  // NaN, which would upset the sort, and comes last.
  return Number.parseInt(taskId, 10) || 0;
}
