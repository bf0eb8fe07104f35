import { Plus } from 'lucide-react';
import { useState } from 'react';
import { useTranslation } from 'react-i18next';
import { matchesSearch } from '#page/foundation/texts/matches-search.ts';
import { TooltipButton } from '#page/kit/components/icon-button.tsx';
import { Placeholder } from '#page/kit/components/placeholder.tsx';
import { SearchInput } from '#page/kit/components/search-input.tsx';
import { SidebarBackRow } from '#page/kit/components/sidebar-back-row.tsx';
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
  const { items, loading } = useConnectorsNavigation();
  const [search, setSearch] = useState('');
  const found = items.filter(({ name }) => matchesSearch(search, name));

  return (
    <section aria-label={t('connectors.title')} className="flex h-full min-h-0 w-full flex-col">
      <SidebarBackRow
        onBack={onBack}
        action={
          <TooltipButton
            label={t('connectors.add-connector')}
            tooltip={{ variant: 'instant', side: 'bottom' }}
            variant="primary"
            size="xs"
            buttonRadius="full"
            onClick={onAddConnector}
          >
            <Plus aria-hidden />
          </TooltipButton>
        }
      />
      <div className="px-ds-8 py-ds-8">
        <SearchInput
          color="subtle-default"
          value={search}
          onChange={({ target }) => setSearch(target.value)}
          placeholder={t('connectors.search-placeholder')}
          clearOnEscape
        />
      </div>
      <nav
        aria-label={t('connectors.select-connector')}
        className="flex min-h-0 flex-1 flex-col gap-0.5 overflow-y-auto px-ds-8 pb-ds-8"
      >
        {found.map((item) => (
          <SidebarNavItem
            key={item.id}
            active={item.id === selectedConnectorId}
            ariaCurrentPage={item.id === selectedConnectorId}
            ariaLabel={item.name}
            tooltip={item.name}
            tooltipVariant="delayed"
            leading={<ConnectorIcon {...item} />}
            label={item.name}
            onClick={() => onSelectConnector(item.id)}
          />
        ))}
        {found.length === 0 && loading && <PlaceholderRows />}
        {found.length === 0 && !loading && (
          <p className="px-ds-12 py-ds-8 text-ds-ink-muted-default text-ds-text-base">
            {t('connectors.no-matching')}
          </p>
        )}
      </nav>
    </section>
  );
}

function PlaceholderRows() {
  return Array.from({ length: 5 }, (_, index) => (
    // biome-ignore lint/suspicious/noArrayIndexKey: all are alike.
    <Placeholder key={index} className="h-8 shrink-0 rounded-[12px] bg-ds-neutral-subtle-default" />
  ));
}
