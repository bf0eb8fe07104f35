/*
 * Lays out the automations of the active project: a header with sort, create and log controls, the
 * list, a log panel beside it, and the dialogs. The sort key, the selection and the open states
 * come from the parent through the view props and change only through its callbacks. Local state
 * holds just the triggers that the dialogs are about. The query result is sorted once and then
 * feeds both the list and, through the selected id, the log panel.
 */
import { ChevronDown, PanelRightClose, PanelRightOpen, Plus } from 'lucide-react';
import { useMemo, useState } from 'react';
import { useTranslation } from 'react-i18next';
import type { CloudTrigger } from '#api/automations.ts';
import { Button } from '#page/kit/components/button.tsx';
import {
  DropdownMenu,
  DropdownMenuContent,
  DropdownMenuRadioGroup,
  DropdownMenuRadioItem,
  DropdownMenuTrigger,
} from '#page/kit/components/dropdown-menu.tsx';
import { TooltipButton } from '#page/kit/components/icon-button.tsx';
import { RowHeader } from '#page/kit/components/row-header.tsx';
import { FILL_COLUMN_CLASS } from '#page/kit/components/shell-layout.ts';
import { useProjectStore } from '#page/run-engine/projects/index.ts';
import type { AutomationsView } from '../automations-view.ts';
import { TriggerDialog } from '../dialog/trigger-dialog.tsx';
import { WebhookCreatedDialog } from '../dialog/webhook-created-dialog.tsx';
import { useProjectTriggers } from '../trigger-queries.ts';
import { TriggerType } from '../trigger-records.ts';
import { useConnectionStatus } from '../trigger-store.ts';
import { DeleteTriggerDialog } from './delete-trigger-dialog.tsx';
import { sortTriggers, type TriggerSortKey } from './sort-triggers.ts';
import { TriggerExecutionLog } from './trigger-execution-log.tsx';
import { TriggerList } from './trigger-list.tsx';

/**
 * Also supplies the sort menu: its keys are the values of the items, and their order here is the
 * order shown.
 */
const SORT_LABELS = {
  createdAt: 'triggers.created-time',
  lastExecutionTime: 'triggers.last-execution-label',
} as const satisfies Record<TriggerSortKey, string>;

interface TriggersTabProps extends AutomationsView {
  onOpenSession: (projectId: string) => void;
}

/** The automations of the session that is open. */
export default function TriggersTab({ onOpenSession, ...view }: TriggersTabProps) {
  const { t } = useTranslation();
  const { sortBy, selectedTriggerId, isExecutionLogsOpen, isDialogOpen } = view;
  const projectId = useProjectStore((state) => state.activeProjectId);
  const { data, isError, isFetching, refetch } = useProjectTriggers(projectId);
  // Data that hasn't arrived counts as an empty list here. The isLoaded prop further down is what
  // keeps the list from offering its hint for an empty project too early.
  const triggers = useMemo(() => sortTriggers(data ?? [], sortBy), [data, sortBy]);
  // The id can outlast its trigger, for example when another project becomes active. Then nothing
  // is found, and the log stays shut even if isExecutionLogsOpen is true.
  const selected = triggers.find(({ id }) => id === selectedTriggerId);
  const isLogShown = isExecutionLogsOpen && selected !== undefined;
  // Makes the list and the log inert and grey while there is no connection. The header and the
  // dialogs lie outside that element and stay usable.
  const isOffline = useConnectionStatus() === 'disconnected';
  // Undefined while a new automation is being created. Whether the dialog is open is kept apart
  // from this, in isDialogOpen.
  const [edited, setEdited] = useState<CloudTrigger>();
  const [deleted, setDeleted] = useState<CloudTrigger | null>(null);
  const [withNewAddress, setWithNewAddress] = useState<CloudTrigger | null>(null);

  // Called without a trigger, it also clears the one edited before, so that creating doesn't start
  // from an existing automation.
  function edit(trigger?: CloudTrigger): void {
    setEdited(trigger);
    view.onDialogOpenChange(true);
  }
  // The first selection of a row shows its log, and a second one edits it. With 3 selected,
  // choosing 5 opens the log of 5, and choosing 5 again opens the dialog.
  function select(trigger: CloudTrigger): void {
    if (trigger.id === selectedTriggerId) {
      edit(trigger);
      return;
    }
    view.onSelectedTriggerIdChange(trigger.id);
    view.onExecutionLogsOpenChange(true);
  }
  // The log needs an automation, so without a valid selection the first in the current order is
  // taken. The new state is derived from isLogShown, not from isExecutionLogsOpen: if that flag is
  // true but the selected id is stale, nothing is visible, and a click must open the log rather
  // than close it.
  function toggleLog(): void {
    if (!selected) view.onSelectedTriggerIdChange(triggers[0]?.id ?? null);
    view.onExecutionLogsOpenChange(!isLogShown);
  }

  return (
    <div className={FILL_COLUMN_CLASS}>
      <RowHeader
        className="px-ds-16"
        title={t('layout.scheduled-tab')}
        isPageTitle
        actions={
          <>
            <SortMenu sortBy={sortBy} onChange={view.onSortByChange} />
            <Button size="xs" onClick={() => edit()}>
              <Plus aria-hidden />
              {t('triggers.create')}
            </Button>
            <TooltipButton
              label={t(`triggers.${isLogShown ? 'fold' : 'open'}-execution-logs`)}
              tooltip={{ side: 'bottom' }}
              size="xs"
              disabled={triggers.length === 0}
              onClick={toggleLog}
            >
              {isLogShown ? (
                <PanelRightClose aria-hidden className="rtl:-scale-x-100" />
              ) : (
                <PanelRightOpen aria-hidden className="rtl:-scale-x-100" />
              )}
            </TooltipButton>
          </>
        }
      />
      <div
        inert={isOffline}
        className="flex min-h-0 flex-1 transition-[filter,opacity] inert:opacity-50 inert:grayscale"
      >
        <TriggerList
          triggers={triggers}
          selectedTriggerId={selectedTriggerId}
          isLoaded={data !== undefined || projectId === null}
          isLoading={isFetching}
          hasFailed={isError}
          onRetry={() => void refetch()}
          onSelect={select}
          onEdit={edit}
          onDelete={setDeleted}
        />
        <LogPanel
          trigger={isExecutionLogsOpen ? selected : undefined}
          onOpenSession={onOpenSession}
        />
      </div>
      <TriggerDialog
        trigger={edited}
        isOpen={isDialogOpen}
        onOpenChange={(isOpen) => {
          view.onDialogOpenChange(isOpen);
          // The parent holds the open state and could open the dialog without edit, which would
          // then still get the trigger edited last.
          if (!isOpen) setEdited(undefined);
        }}
        onCreated={(created) => {
          // A second dialog follows only for a webhook that came back with an address. Other types
          // end with the first dialog.
          const { trigger_type, webhook_url } = created;
          if (trigger_type === TriggerType.Webhook && webhook_url) setWithNewAddress(created);
        }}
      />
      <WebhookCreatedDialog trigger={withNewAddress} onClose={() => setWithNewAddress(null)} />
      <DeleteTriggerDialog
        trigger={deleted}
        onClose={() => setDeleted(null)}
        onDeleted={(id) => {
          // Deleting another row leaves the selection and the log alone. Deleting the selected one
          // has to clear both, or the parent would keep an id that no longer names a trigger.
          if (id !== selectedTriggerId) return;
          view.onSelectedTriggerIdChange(null);
          view.onExecutionLogsOpenChange(false);
        }}
      />
    </div>
  );
}

interface SortMenuProps {
  sortBy: TriggerSortKey;
  onChange: (sortBy: TriggerSortKey) => void;
}

/**
 * The radio group hands back a plain string. The cast to TriggerSortKey holds because the items
 * are built from the keys of SORT_LABELS and from nothing else.
 */
function SortMenu({ sortBy, onChange }: SortMenuProps) {
  const { t } = useTranslation();
  return (
    <DropdownMenu>
      <DropdownMenuTrigger asChild>
        <Button variant="ghost" size="xs">
          {t(SORT_LABELS[sortBy])}
          <ChevronDown aria-hidden />
        </Button>
      </DropdownMenuTrigger>
      <DropdownMenuContent align="end">
        <DropdownMenuRadioGroup
          value={sortBy}
          onValueChange={(key) => onChange(key as TriggerSortKey)}
        >
          {Object.entries(SORT_LABELS).map(([key, label]) => (
            <DropdownMenuRadioItem key={key} value={key}>
              {t(label)}
            </DropdownMenuRadioItem>
          ))}
        </DropdownMenuRadioGroup>
      </DropdownMenuContent>
    </DropdownMenu>
  );
}

interface LogPanelProps extends Pick<TriggersTabProps, 'onOpenSession'> {
  trigger: CloudTrigger | undefined;
}

/** Slides in beside the list while an automation is chosen. */
function LogPanel({ trigger, onOpenSession }: LogPanelProps) {
  // The aside stays mounted and shrinks to no width, which lets the change of width be animated,
  // while its content goes at once. The key on the log remounts it for another automation, so no
  // state carries over from the one before.
  const { t } = useTranslation();
  return (
    <aside
      aria-label={t('triggers.execution-logs')}
      inert={!trigger}
      className={`flex shrink-0 flex-col overflow-hidden transition-[width] duration-200 ease-kit-out motion-reduce:transition-none ${
        trigger ? 'w-[clamp(240px,40%,560px)] border-ds-hairline-subtle-default border-s' : 'w-0'
      }`}
    >
      {trigger && (
        <>
          <RowHeader title={t('triggers.execution-logs')} className="px-ds-16" />
          <TriggerExecutionLog key={trigger.id} trigger={trigger} onOpenSession={onOpenSession} />
        </>
      )}
    </aside>
  );
}
