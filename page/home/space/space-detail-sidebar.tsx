/*
 * Lists the Spaces beside the open one, with a search field and a button for a new Space. The
 * search text is the only state held here; it goes through useSpaceSearch, whose result fills the
 * list. Choosing a Space is reported to the caller, which returns the selection as
 * selectedSpaceId.
 */
import { LayoutGrid } from 'lucide-react';
import { useState } from 'react';
import { useTranslation } from 'react-i18next';
import { isLegacySpace } from '#page/foundation/spaces/space-kinds.ts';
import { DetailSidebar } from '#page/kit/components/detail-sidebar.tsx';
import { IconGlyph } from '#page/kit/components/icon-glyph.tsx';
import { SidebarList } from '#page/kit/components/sidebar-list.tsx';
import { SidebarNavItem } from '#page/kit/components/sidebar-nav-item.tsx';
import { useHomeHub } from '../home-hub.tsx';
import { SpaceActionsMenu } from '../space-actions.tsx';
import { useSpaceSearch } from '../use-listed-spaces.ts';

interface SpaceDetailSidebarProps {
  selectedSpaceId: string;
  onBack: () => void;
  onSelectSpace: (spaceId: string) => void;
}

/** The user's Spaces, the last changed first, beside the details of one. */
export function SpaceDetailSidebar({
  selectedSpaceId,
  onBack,
  onSelectSpace,
}: SpaceDetailSidebarProps) {
  const { t } = useTranslation();
  const { dialogs } = useHomeHub();
  // Kept as typed, with its spaces, and gone when the sidebar is unmounted.
  const [search, setSearch] = useState('');
  const spaces = useSpaceSearch(search, selectedSpaceId);
  // A search of nothing but spaces counts as none, so the text then says that there are no Spaces,
  // not that nothing was found.
  const emptyKey = search.trim() ? 'search-no-results' : 'spaces-hub-empty-title';
  // Undefined Spaces mean loading and an empty array means none to show. The empty text therefore
  // tests the length for 0 and doesn't appear during loading.
  return (
    <DetailSidebar
      label={t('layout.spaces')}
      onBack={onBack}
      addLabel={t('layout.new-space')}
      onAdd={() => dialogs.createSpace('space_detail_sidebar')}
      search={search}
      searchLabel={t('layout.search-spaces')}
      onSearch={setSearch}
      listLabel={t('layout.select-space')}
      emptyText={spaces?.length === 0 ? t(`layout.${emptyKey}`) : undefined}
      isLoading={!spaces}
    >
      <SidebarList items={spaces ?? []} idOf={({ space }) => space.id} selectedId={selectedSpaceId}>
        {({ space, name }) => {
          const isSelected = space.id === selectedSpaceId;
          // A legacy Space has no actions menu, so it gets the simple layout without room for one.
          return (
            <SidebarNavItem
              layout={isLegacySpace(space) ? 'simple' : 'split'}
              active={isSelected}
              ariaCurrentPage={isSelected}
              ariaLabel={name}
              // A new Space's name is shown whole in every language.
              mainButtonClassName="gap-2"
              leading={<IconGlyph icon={LayoutGrid} />}
              label={name}
              endAction={
                isLegacySpace(space) ? undefined : (
                  <SpaceActionsMenu space={space} name={name} dialogs={dialogs} />
                )
              }
              onClick={() => onSelectSpace(space.id)}
            />
          );
        }}
      </SidebarList>
    </DetailSidebar>
  );
}
