/*
 * Draws the connectors that passed the filters as a table, or placeholders or a message when there
 * is no row to draw. The name button and the menu of a row both report its id through `onOpen`,
 * while the switch and the menu share one `actions` object. The status of a user's own server
 * comes from the state of its tools; for the other rows it is `row.active`. Focus inside a row is
 * passed up to the list focus hook, which also knows the table body and the current rows.
 */
import { Plug } from 'lucide-react';
import { useRef } from 'react';
import { useTranslation } from 'react-i18next';
import type { UserConnector } from '#api/cloud.ts';
import { FOCUS_RING_CLASS, joinClassNames } from '#page/kit/components/class-names.ts';
import { EmptyState } from '#page/kit/components/empty-state.tsx';
import {
  Table,
  TableBody,
  TableCell,
  TableHead,
  TableHeader,
  TableRow,
} from '#page/kit/components/table.tsx';
import { useListFocus } from '#page/kit/use-list-focus.ts';
import { useServerTools } from '../custom/use-server-tools.ts';
import { ConnectorIcon } from '../display/connector-icon.tsx';
import { PlaceholderBlocks } from '../display/placeholders.tsx';
import { ConnectorSourceBadge } from '../display/source-badge.tsx';
import { type ConnectorRow, kindOf, toNavItem } from './connector-rows.ts';
import { EnableSwitch, RowMenu } from './row-controls.tsx';
import type { ConnectorActions } from './use-connector-actions.ts';

/** For a column that would leave the names too little room. */
const ROOMY_COLUMN_CLASS = '@max-[640px]:hidden';

/**
 * Defined outside the component so that the hook gets the same function on each render.
 */
const idOf = ({ id }: ConnectorRow) => id;

interface ConnectorTableProps {
  /** The connectors that match the search. */
  rows: ConnectorRow[];
  /** The user has no connectors at all. */
  isEmpty: boolean;
  isLoading: boolean;
  actions: ConnectorActions;
  onOpen: (connectorId: string) => void;
  onAdd: () => void;
}

export function ConnectorTable(props: ConnectorTableProps) {
  const { rows, isEmpty, isLoading, actions, onOpen, onAdd } = props;
  const { t } = useTranslation();
  const body = useRef<HTMLTableSectionElement>(null);
  // Has to stay above the early returns, because hooks must run in the same order on every render.
  // Until the table is drawn, `body` holds null.
  const { setFocusedId } = useListFocus(body, rows, idOf);
  // Placeholders are for a load with nothing to show yet. If connectors are already there, a
  // further load leaves the table in view.
  if (isLoading && isEmpty) return <PlaceholderBlocks count={4} />;
  // Two cases end here. With `isEmpty` the user has no connectors and is offered a button to add
  // one. Otherwise the filters hid them all: five connectors and a search that fits none give the
  // `no-matching` text without a button label.
  if (rows.length === 0) {
    return (
      <EmptyState
        icon={Plug}
        title={t(isEmpty ? 'connectors.no-connectors' : 'connectors.no-matching')}
        actionLabel={isEmpty ? t('connectors.add-connector') : undefined}
        onAction={onAdd}
      />
    );
  }
  return (
    <Table
      aria-label={t('connectors.connector-table')}
      className="text-ds-text-base"
      containerClassName="@container"
    >
      <TableHeader>
        <TableRow className="hover:bg-transparent">
          <TableHead>{t('connectors.connector')}</TableHead>
          <TableHead className={joinClassNames(ROOMY_COLUMN_CLASS, 'w-40')}>
            {t('connectors.type')}
          </TableHead>
          <TableHead className="w-48">{t('connectors.status')}</TableHead>
          <TableHead className="w-12">
            <span className="sr-only">{t('connectors.more-actions')}</span>
          </TableHead>
        </TableRow>
      </TableHeader>
      <TableBody ref={body}>
        {rows.map((row) => (
          <ConnectorTableRow
            key={row.id}
            row={row}
            actions={actions}
            onOpen={onOpen}
            onFocus={() => setFocusedId(row.id)}
          />
        ))}
      </TableBody>
    </Table>
  );
}

interface ConnectorTableRowProps {
  row: ConnectorRow;
  actions: ConnectorActions;
  onOpen: (connectorId: string) => void;
  onFocus: () => void;
}

/**
 * React's focus events bubble, so focus on the name, the switch or the menu reaches `onFocus` of
 * the whole row. `data-item` puts the row's id on the element. The first cell has a maximum width
 * of zero, which lets a long name be cut off instead of widening the table.
 */
function ConnectorTableRow({ row, actions, onOpen, onFocus }: ConnectorTableRowProps) {
  const { t } = useTranslation();
  const open = () => onOpen(row.id);
  return (
    <TableRow data-item={row.id} onFocus={onFocus}>
      <TableCell className="max-w-0">
        <button
          type="button"
          title={row.name}
          onClick={open}
          className={joinClassNames(
            'flex max-w-full cursor-pointer items-center gap-ds-12 rounded-4 py-1 text-start font-medium text-ds-ink-default-default hover:underline',
            FOCUS_RING_CLASS,
          )}
        >
          <ConnectorIcon {...toNavItem(row)} />
          <span dir="auto" className="truncate">
            {row.name}
          </span>
        </button>
      </TableCell>
      <TableCell className={ROOMY_COLUMN_CLASS}>
        <ConnectorSourceBadge kind={kindOf(row)} />
      </TableCell>
      <TableCell>
        {row.source === 'custom' ? (
          <span className="flex items-center gap-ds-8">
            <EnableSwitch record={row.item} actions={actions} />
            <CustomStatus record={row.item} />
          </span>
        ) : (
          <StatusText isConnected={row.active} />
        )}
      </TableCell>
      <TableCell>
        <RowMenu
          row={row}
          actions={actions}
          label={t('connectors.connector-actions', { name: row.name })}
          onOpen={open}
        />
      </TableCell>
    </TableRow>
  );
}

/**
 * A component of its own because `useServerTools` is a hook and only custom rows need it; a call
 * inside a condition of the row would break the order of hooks. Every state other than `starting`
 * and `working` reads as not connected, even if the switch beside it is on.
 */
function CustomStatus({ record }: { record: UserConnector }) {
  const { t } = useTranslation();
  const { state } = useServerTools(record);
  if (state === 'starting') {
    return <span className="text-ds-ink-muted-default">{t('connectors.loading')}</span>;
  }
  return <StatusText isConnected={state === 'working'} />;
}

/**
 * Gateway rows are built with `active: true`, so for them this text always says connected.
 */
function StatusText({ isConnected }: { isConnected: boolean }) {
  const { t } = useTranslation();
  return (
    <span className={isConnected ? 'text-ds-success-text' : 'text-ds-ink-muted-default'}>
      {t(isConnected ? 'connectors.connected' : 'connectors.not-connected')}
    </span>
  );
}
