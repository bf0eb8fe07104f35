/*
 * Shows the start view of the connectors: a toolbar with search and filters, the recommendations
 * and the table. The search text and both filters come from `useAddressFilters`, and the rows are
 * filtered anew on each render, so no filtered copy is kept that could go stale. The full `rows`
 * decide whether the user has any connectors at all, while `found` feeds the table and the count.
 * Opening and adding are left to the parent.
 */
import { Plus, RefreshCw } from 'lucide-react';
import { useTranslation } from 'react-i18next';
import { Button } from '#page/kit/components/button.tsx';
import { ChoiceField } from '#page/kit/components/choice-field.tsx';
import { CollectionToolbar } from '#page/kit/components/collection-toolbar.tsx';
import { TooltipButton } from '#page/kit/components/icon-button.tsx';
import { LoadFailure } from '#page/kit/components/load-failure.tsx';
import { SearchInput } from '#page/kit/components/search-input.tsx';
import { SettingsScrollArea } from '#page/kit/components/settings-layout.tsx';
import { useAddressFilters } from '#page/kit/use-address-filters.ts';
import { useFocusedHeading } from '#page/kit/use-focused-heading.ts';
import { type ConnectorKind, kindLabel } from '../display/source-badge.tsx';
import { filterRows } from './connector-rows.ts';
import { ConnectorTable } from './connector-table.tsx';
import { Recommendations } from './recommendations.tsx';
import type { ConnectorActions } from './use-connector-actions.ts';
import type { ConnectorLists } from './use-connector-rows.ts';

/**
 * Serves both as the order of the choices in the type filter and as the list of values accepted
 * from the address. A kind that is missing here could not be filtered for.
 */
const KINDS: ConnectorKind[] = ['open', 'builtin', 'local', 'remote'];
/**
 * Without `all`, which is the fallback for whatever is not found here.
 */
const STATUSES = ['active', 'inactive'] as const;

interface ConnectorsOverviewProps {
  lists: ConnectorLists;
  actions: ConnectorActions;
  onOpen: (connectorId: string) => void;
  /** Without a target the user looks for one. */
  onAdd: (targetId?: string) => void;
}

export function ConnectorsOverview({ lists, actions, onOpen, onAdd }: ConnectorsOverviewProps) {
  const { t } = useTranslation();
  const { rows, isLoading, isRefreshing, error, refresh } = lists;
  const { query, text, setText, set } = useAddressFilters('connectorSearch');
  // An absent or unknown value turns into `all`: for `connectorType=other` nothing is found, and
  // `??` supplies the fallback. Using `find` also gives the narrow type that `filterRows` asks
  // for, which the plain string from the query does not have.
  const kind = KINDS.find((one) => one === query.get('connectorType')) ?? 'all';
  const status = STATUSES.find((one) => one === query.get('connectorStatus')) ?? 'all';
  // Takes `text`, the same value the search box shows, so the list and the box agree.
  const found = filterRows(rows, { search: text, kind, status }, t);
  const isWaiting = isLoading || isRefreshing;
  const heading = useFocusedHeading();

  // The count is left out while the first rows are still loading, so that it does not claim 0. A
  // load failure stands above the table and does not replace it, so rows that are already there
  // can still be used.
  return (
    <div className="flex min-h-0 w-full flex-1 flex-col">
      <CollectionToolbar
        title={t('connectors.title')}
        headingLevel={1}
        headingRef={heading}
        width="wide"
        aria-label={t('connectors.connector-toolbar')}
        count={isLoading && rows.length === 0 ? undefined : found.length}
        search={
          <SearchInput
            value={text}
            onChange={({ target }) => setText(target.value)}
            placeholder={t('connectors.search-placeholder')}
            clearOnEscape
          />
        }
        action={
          <Button size="sm" buttonRadius="full" onClick={() => onAdd()}>
            <Plus aria-hidden />
            {t('connectors.add-connector')}
          </Button>
        }
      >
        <ChoiceField
          size="xs"
          aria-label={t('connectors.type-filter')}
          value={kind}
          options={[
            { id: 'all', label: t('connectors.all-types') },
            ...KINDS.map((id) => ({ id, label: kindLabel(id, t) })),
          ]}
          onChange={(connectorType) => set({ connectorType })}
        />
        <ChoiceField
          size="xs"
          aria-label={t('connectors.status-filter')}
          value={status}
          options={[
            { id: 'all', label: t('connectors.all-statuses') },
            { id: 'active', label: t('connectors.active') },
            { id: 'inactive', label: t('connectors.disabled') },
          ]}
          onChange={(connectorStatus) => set({ connectorStatus })}
        />
        <TooltipButton
          label={t('connectors.refresh')}
          isBusy={isWaiting}
          onClick={() => void refresh()}
        >
          <RefreshCw aria-hidden />
        </TooltipButton>
      </CollectionToolbar>
      <SettingsScrollArea contentClassName="max-w-[1100px] gap-ds-16 py-ds-16">
        {error && (
          <LoadFailure text={error} isRetrying={isWaiting} onRetry={() => void refresh()} />
        )}
        <Recommendations
          {...lists}
          onChoose={(provider) => {
            // Must match the id that `buildConnectorRows` gives to a gateway row. The search goes
            // through `rows` and not `found`: a connected service that the filters hide is still
            // opened, not added a second time. If there is no such row, the same id serves as the
            // target to add.
            const id = `open:${provider.service}`;
            if (rows.some((row) => row.id === id)) onOpen(id);
            else onAdd(id);
          }}
        />
        <ConnectorTable
          rows={found}
          isEmpty={rows.length === 0}
          isLoading={isLoading}
          actions={actions}
          onOpen={onOpen}
          onAdd={onAdd}
        />
      </SettingsScrollArea>
    </div>
  );
}
