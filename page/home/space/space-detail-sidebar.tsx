import { LayoutGrid, Plus } from 'lucide-react';
import { useMemo, useState } from 'react';
import { useTranslation } from 'react-i18next';
import { isLegacySpace } from '#page/foundation/spaces/space-kinds.ts';
import { spaceDisplayName } from '#page/foundation/spaces/space-names.ts';
import { matchesSearch } from '#page/foundation/texts/matches-search.ts';
import { TooltipButton } from '#page/kit/components/icon-button.tsx';
import { IconGlyph } from '#page/kit/components/icon-glyph.tsx';
import { SearchInput } from '#page/kit/components/search-input.tsx';
import { SidebarGroup, SidebarPanel, SidebarScrollArea } from '#page/kit/components/sidebar.tsx';
import { SidebarBackRow } from '#page/kit/components/sidebar-back-row.tsx';
import { SidebarNavItem } from '#page/kit/components/sidebar-nav-item.tsx';
import { useHomeHub } from '../home-hub.tsx';
import { SpaceActionsMenu } from '../space-actions.tsx';
import { useListedSpaces } from '../use-listed-spaces.ts';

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
  const { ask } = useHomeHub();
  const [search, setSearch] = useState('');
  const spaces = useListedSpaces();
  const found = useMemo(
    () =>
      spaces
        .map((space) => ({ space, name: spaceDisplayName(space.name, t) }))
        .filter(({ name }) => matchesSearch(search, name))
        .sort((one, other) => other.space.updatedAt - one.space.updatedAt),
    [spaces, search, t],
  );
  return (
    <SidebarPanel ariaLabel={t('layout.spaces')}>
      <SidebarBackRow
        onBack={onBack}
        action={
          <TooltipButton
            label={t('layout.new-space')}
            variant="primary"
            size="xs"
            buttonRadius="full"
            onClick={ask.createSpace}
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
          placeholder={t('layout.search-spaces')}
          clearOnEscape
        />
      </div>
      <SidebarScrollArea role="navigation" ariaLabel={t('layout.select-space')}>
        {found.length === 0 && (
          <p role="status" className="px-3 py-ds-8 text-ds-ink-muted-default text-ds-text-meta">
            {t('layout.search-no-results')}
          </p>
        )}
        <SidebarGroup>
          {found.map(({ space, name }) => {
            const isSelected = space.id === selectedSpaceId;
            return (
              <SidebarNavItem
                key={space.id}
                layout={isLegacySpace(space) ? 'simple' : 'split'}
                active={isSelected}
                ariaCurrentPage={isSelected}
                ariaLabel={name}
                leading={<IconGlyph icon={LayoutGrid} />}
                label={name}
                endAction={
                  isLegacySpace(space) ? undefined : (
                    <SpaceActionsMenu
                      {...{ space, name }}
                      onRename={ask.renameSpace}
                      onDelete={ask.deleteSpace}
                    />
                  )
                }
                onClick={() => onSelectSpace(space.id)}
              />
            );
          })}
        </SidebarGroup>
      </SidebarScrollArea>
    </SidebarPanel>
  );
}
