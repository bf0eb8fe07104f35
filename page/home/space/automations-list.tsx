/*
 * Shows the automations of a Space as a table, in the order chosen in the home hub. It keeps no
 * state of its own: the rows come from the caller, and edits and deletions are handed to the
 * navigation and the hub's dialogs. Only switching one on or off starts from here, followed by a
 * reload of the triggers.
 */
import { Pencil, Power, Trash2 } from 'lucide-react';
import { useMemo } from 'react';
import { useTranslation } from 'react-i18next';
import type { CloudTrigger } from '#api/automations.ts';
import {
  reloadTriggersInAllTabs,
  switchTrigger,
  tellSwitchFailure,
} from '#page/automations/index.ts';
import { AutomationIcon } from '#page/kit/automation-icon.ts';
import { EmptyState } from '#page/kit/components/empty-state.tsx';
import { useHomeHub } from '../home-hub.tsx';
import { HomeHubTable } from '../hub-table.tsx';
import { formatHubRelativeTime } from '../list-formats.ts';
import { type SortValues, sortItems } from '../list-order.ts';
import { useWorkspaceNavigation } from '../use-workspace-navigation.ts';

export function SpaceAutomationsList({ automations }: { automations: CloudTrigger[] }) {
  const { t } = useTranslation();
  const { order, dialogs } = useHomeHub();
  const { openAutomation } = useWorkspaceNavigation();
  // SORT_VALUES is a constant of the module, so it needn't be among the dependencies.
  const sorted = useMemo(() => sortItems(automations, order, SORT_VALUES), [automations, order]);

  function toggle(one: CloudTrigger): void {
    // The row isn't changed here: its status follows once the caller passes new automations. As
    // the second argument of then, tellSwitchFailure handles a failed switch but not a failed
    // reload.
    switchTrigger(one).then(reloadTriggersInAllTabs, tellSwitchFailure);
  }

  // Stays below the hooks, which have to run in the same order on every render.
  if (sorted.length === 0) {
    return <EmptyState icon={AutomationIcon} title={t('triggers.no-triggers')} />;
  }
  return (
    <HomeHubTable
      label={t('layout.triggers')}
      columns={[
        {
          header: t('layout.home-list-type'),
          width: 100,
          // Any type other than "schedule" is shown as an app trigger.
          show: ({ trigger_type }) =>
            t(trigger_type === 'schedule' ? 'triggers.schedule-trigger' : 'triggers.app-trigger'),
        },
        {
          header: t('layout.home-list-status'),
          width: 96,
          show: (one) => t(`triggers.status.${isActive(one) ? 'active' : 'inactive'}`),
        },
        {
          header: t('layout.home-list-created'),
          width: 104,
          isAtEnd: true,
          // Without a creation time the last run is shown, and a dash if there is neither.
          show: ({ created_at, last_executed_at }) =>
            formatHubRelativeTime(created_at || last_executed_at) || '—',
        },
      ]}
      items={sorted}
      idOf={({ id }) => String(id)}
      nameOf={({ name }) => name}
      icon={AutomationIcon}
      onOpen={openAutomation}
      listActions={(one) => [
        { label: t('triggers.edit'), icon: Pencil, onSelect: () => openAutomation(one) },
        {
          label: t(isActive(one) ? 'triggers.deactivate' : 'triggers.activate'),
          icon: Power,
          onSelect: () => toggle(one),
        },
        {
          label: t('triggers.delete'),
          icon: Trash2,
          onSelect: () => dialogs.deleteAutomation(one),
          isDestructive: true,
        },
      ]}
    />
  );
}

/**
 * The status column and the label of the switch both ask this, so they can't disagree. Every
 * status but "active" counts as inactive.
 */
function isActive({ status }: CloudTrigger): boolean {
  return status === 'active';
}

const SORT_VALUES: SortValues<CloudTrigger> = {
  name: ({ name }) => name,
  // One that was never edited is sorted by its last run, and one that never ran by its creation.
  updated: (one) => one.updated_at || one.last_executed_at || one.created_at,
  created: ({ created_at }) => created_at,
};
