/*
 * Draws the searchable list of skills with the open one marked. The entries come from the skills
 * context and are narrowed by a search text kept here, while the selection belongs to the parent:
 * a click only reports an entry's id, and the mark moves once the parent passes that id back. It
 * has to be rendered below a provider of that context, because useSkills throws without one.
 */
import { Blocks } from 'lucide-react';
import { useMemo, useState } from 'react';
import { useTranslation } from 'react-i18next';
import { DetailSidebar } from '#page/kit/components/detail-sidebar.tsx';
import { IconGlyph } from '#page/kit/components/icon-glyph.tsx';
import { SidebarList } from '#page/kit/components/sidebar-list.tsx';
import { SidebarNavItem } from '#page/kit/components/sidebar-nav-item.tsx';
import { filterSkillLibrary } from '../library/library-entries.ts';
import { useSkills } from '../library/skills-context.ts';

interface SkillListSidebarProps {
  /**
   * An entry id such as `global:tea`, not the id of the skill record.
   */
  selectedSkillId: string;
  onBack: () => void;
  onSelectSkill: (id: string) => void;
}

/** All skills beside the one that is shown. */
export default function SkillListSidebar({
  selectedSkillId,
  onBack,
  onSelectSkill,
}: SkillListSidebarProps) {
  const { t } = useTranslation();
  const { entries, loading, pendingIds, openUpload } = useSkills();
  const [text, setText] = useState('');
  // An empty list says nothing while loading, so it is shown as loading and not as "no results".
  // Entries that are already there stay visible during a reload.
  const isUnknown = loading && entries.length === 0;
  const listed = useMemo(() => filterSkillLibrary(entries, text, 'all'), [entries, text]);

  return (
    <DetailSidebar
      label={t('agents.skills')}
      onBack={onBack}
      addLabel={t('agents.add-skill')}
      isAddDisabled={loading || pendingIds.size > 0}
      onAdd={openUpload}
      search={text}
      searchLabel={t('agents.library-search')}
      onSearch={setText}
      listLabel={t('agents.library-select-skill')}
      emptyText={listed.length === 0 && !isUnknown ? t('agents.library-no-results') : undefined}
      isLoading={isUnknown}
    >
      <SidebarList items={listed} idOf={({ id }) => id} selectedId={selectedSkillId}>
        {(entry) => {
          // Skills of different Spaces can share a name, so the Space is added: "pots · Space 1".
          const name = entry.kind === 'space' ? `${entry.name} · ${entry.spaceName}` : entry.name;
          const isSelected = entry.id === selectedSkillId;
          return (
            <SidebarNavItem
              leading={<IconGlyph icon={Blocks} />}
              label={name}
              ariaLabel={name}
              tooltip={name}
              active={isSelected}
              ariaCurrentPage={isSelected}
              onClick={() => onSelectSkill(entry.id)}
            />
          );
        }}
      </SidebarList>
    </DetailSidebar>
  );
}
