/*
 * Renders the controls that accompany a connector: a switch, a menu of actions and the group that
 * a header shows. None of them keeps state of its own; they take the busy flag from the shared
 * actions object and hand the user's choice back to it. The source of the row decides what is
 * offered: custom servers can be switched, edited and deleted, while other rows can be
 * disconnected. Editing and deleting merely put the record into the state of the actions, whereas
 * switching and disconnecting start a request at once.
 */
import { ExternalLink, MoreHorizontal, Pencil, Trash2, Unplug } from 'lucide-react';
import { useTranslation } from 'react-i18next';
import type { UserConnector } from '#api/cloud.ts';
import { Button } from '#page/kit/components/button.tsx';
import {
  DropdownMenu,
  DropdownMenuContent,
  DropdownMenuItem,
  DropdownMenuTrigger,
} from '#page/kit/components/dropdown-menu.tsx';
import { IconButton } from '#page/kit/components/icon-button.tsx';
import { Switch } from '#page/kit/components/switch.tsx';
import { useNeedsOwnSearchKeys } from '../built-in/use-built-in-connectors.ts';
import { catalogueIdOf } from '../catalogue/catalogue-grid.tsx';
import { isConnectorEnabled } from '../custom/custom-servers.ts';
import { type ConnectorRow, isWebSearch } from './connector-rows.ts';
import type { ConnectorActions } from './use-connector-actions.ts';

interface EnableSwitchProps {
  record: UserConnector;
  actions: ConnectorActions;
}

/**
 * The position follows the record alone. A click starts setEnabled, and the switch moves once the
 * caller passes a record that has changed, so after a failed request it still shows the old state.
 */
export function EnableSwitch({ record, actions }: EnableSwitchProps) {
  const { t } = useTranslation();
  // Also picks the label, which names what a click will do: an enabled record gets the text for
  // disabling.
  const isEnabled = isConnectorEnabled(record);
  return (
    <Switch
      size="sm"
      checked={isEnabled}
      isBusy={actions.isBusy}
      aria-label={t(isEnabled ? 'connectors.disable-connector' : 'connectors.enable-connector')}
      onCheckedChange={(enabled) => void actions.setEnabled(record, enabled)}
    />
  );
}

interface RowMenuProps {
  row: ConnectorRow;
  actions: ConnectorActions;
  label: string;
  /** Left out where the connector is already open. */
  onOpen?: () => void;
}

/** The web search has none unless the user's own keys can be removed from it. */
export function RowMenu({ row, actions, label, onOpen }: RowMenuProps) {
  const { t } = useTranslation();
  // Stays above the early return, because React needs the same hooks in the same order at every
  // render.
  const needsSearchKeys = useNeedsOwnSearchKeys();
  // While something is running, the menu still opens, but its items for editing, deleting and
  // disconnecting are disabled. Opening a connector stays possible, as it changes nothing.
  const { isBusy, setEditing, setDeleting, disconnect } = actions;
  if (isWebSearch(row) && !needsSearchKeys) return null;
  return (
    <DropdownMenu>
      <DropdownMenuTrigger asChild>
        <IconButton label={label} buttonRadius="full">
          <MoreHorizontal aria-hidden />
        </IconButton>
      </DropdownMenuTrigger>
      <DropdownMenuContent align="end">
        {onOpen && (
          <DropdownMenuItem onSelect={onOpen}>
            <ExternalLink aria-hidden />
            {t('connectors.open')}
          </DropdownMenuItem>
        )}
        {row.source === 'custom' ? (
          <>
            <DropdownMenuItem disabled={isBusy} onSelect={() => setEditing(row.item)}>
              <Pencil aria-hidden />
              {t('connectors.edit')}
            </DropdownMenuItem>
            <DropdownMenuItem
              className="text-ds-error-text"
              disabled={isBusy}
              onSelect={() => setDeleting(row.item)}
            >
              <Trash2 aria-hidden />
              {t('connectors.delete')}
            </DropdownMenuItem>
          </>
        ) : (
          <DropdownMenuItem
            className="text-ds-error-text"
            disabled={isBusy || !row.active}
            onSelect={() => void disconnect(row)}
          >
            <Unplug aria-hidden />
            {t('connectors.disconnect')}
          </DropdownMenuItem>
        )}
      </DropdownMenuContent>
    </DropdownMenu>
  );
}

interface DetailActionsProps {
  row: ConnectorRow;
  actions: ConnectorActions;
  /** Opens an entry of the catalogue. */
  onOpen: (targetId: string) => void;
}

/** In the header of a connector. */
export function DetailActions({ row, actions, onOpen }: DetailActionsProps) {
  // A custom row gets the switch and the menu, and a row that is neither custom nor the web search
  // gets the open button and the menu. The menu receives no onOpen here, so it has no item for
  // opening. For the web search it may render nothing at all.
  const { t } = useTranslation();
  return (
    <>
      {row.source === 'custom' && <EnableSwitch record={row.item} actions={actions} />}
      {row.source !== 'custom' && !isWebSearch(row) && (
        <Button variant="outline" size="sm" onClick={() => onOpen(catalogueIdOf(row.item))}>
          {t('connectors.open')}
        </Button>
      )}
      <RowMenu row={row} actions={actions} label={t('connectors.more-actions')} />
    </>
  );
}
