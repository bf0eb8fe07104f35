/*
 * Shows the connectors that the connectors page has published, narrowed by a search on their
 * names. The list and its loading state come from the navigation context, while the search text
 * lives here and is lost when the sidebar is unmounted. Going back, adding and selecting are left
 * to the caller, who also says which connector is selected.
 */
import { useState } from 'react';
import { useTranslation } from 'react-i18next';
import { matchesSearch } from '#page/foundation/texts/matches-search.ts';
import { DetailSidebar } from '#page/kit/components/detail-sidebar.tsx';
import { SidebarList } from '#page/kit/components/sidebar-list.tsx';
import { SidebarNavItem } from '#page/kit/components/sidebar-nav-item.tsx';
import { ConnectorIcon } from '../display/connector-icon.tsx';
import { useConnectorsNavigation } from './connectors-navigation.tsx';

interface ConnectorListSidebarProps {
  /** The connector that is shown, or is being added. */
  selectedConnectorId?: string | null;
  onBack: () => void;
  onAddConnector: () => void;
  onSelectConnector: (id: string) => void;
}

/** The user's connectors, beside one of them. */
export function ConnectorListSidebar({
  selectedConnectorId,
  onBack,
  onAddConnector,
  onSelectConnector,
}: ConnectorListSidebarProps) {
  const { t } = useTranslation();
  // Throws outside ConnectorsNavigationProvider, so the sidebar can't be shown without it.
  const { items, loading } = useConnectorsNavigation();
  const [search, setSearch] = useState('');
  const found = items.filter(({ name }) => matchesSearch(search, name));

  // Loading counts only while nothing is found, so known connectors stay visible during a reload.
  // With nothing found, either the loading state or the empty text is passed on, not both: a
  // search without matches says so only once loading has ended.
  return (
    <DetailSidebar
      label={t('connectors.title')}
      onBack={onBack}
      addLabel={t('connectors.add-connector')}
      onAdd={onAddConnector}
      search={search}
      searchLabel={t('connectors.search-placeholder')}
      onSearch={setSearch}
      listLabel={t('connectors.select-connector')}
      emptyText={found.length === 0 && !loading ? t('connectors.no-matching') : undefined}
      isLoading={found.length === 0 && loading}
    >
      <SidebarList
        items={found}
        idOf={({ id }) => id}
        selectedId={selectedConnectorId ?? undefined}
      >
        {(item) => (
          <SidebarNavItem
            active={item.id === selectedConnectorId}
            ariaCurrentPage={item.id === selectedConnectorId}
            ariaLabel={item.name}
            tooltip={item.name}
            tooltipVariant="delayed"
            leading={<ConnectorIcon {...item} />}
            label={item.name}
            onClick={() => onSelectConnector(item.id)}
          />
        )}
      </SidebarList>
    </DetailSidebar>
  );
}
