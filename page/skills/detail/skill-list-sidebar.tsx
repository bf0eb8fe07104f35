import { Blocks, Plus } from 'lucide-react';
import { useMemo, useRef, useState } from 'react';
import { useTranslation } from 'react-i18next';
import { TooltipButton } from '#page/kit/components/icon-button.tsx';
import { IconGlyph } from '#page/kit/components/icon-glyph.tsx';
import { SearchInput } from '#page/kit/components/search-input.tsx';
import { SidebarBackRow } from '#page/kit/components/sidebar-back-row.tsx';
import { SidebarNavItem } from '#page/kit/components/sidebar-nav-item.tsx';
import { useVisibleRows } from '#page/kit/visible-rows.ts';
import { filterSkillLibrary } from '../library/library-entries.ts';
import { useSkills } from '../library/skills-context.ts';

const ROW_HEIGHT = 34;

interface SkillListSidebarProps {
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
  const listed = useMemo(() => filterSkillLibrary(entries, text, 'all'), [entries, text]);
  const list = useRef<HTMLUListElement>(null);
  const { first, end } = useVisibleRows(list, ROW_HEIGHT);

  return (
    <div className="flex min-h-0 flex-1 flex-col">
      <SidebarBackRow
        onBack={onBack}
        action={
          <TooltipButton
            label={t('agents.add-skill')}
            disabled={loading || pendingIds.size > 0}
            onClick={openUpload}
          >
            <Plus aria-hidden />
          </TooltipButton>
        }
      />
      <div className="px-ds-8 pb-ds-8">
        <SearchInput
          value={text}
          onChange={({ target }) => setText(target.value)}
          placeholder={t('agents.library-search')}
          color="subtle-default"
          clearOnEscape
        />
      </div>
      <nav
        aria-label={t('agents.library-select-skill')}
        className="min-h-0 flex-1 overflow-y-auto px-ds-8 pb-ds-8"
      >
        {listed.length === 0 && (
          <p className="px-ds-12 py-ds-8 text-ds-ink-muted-default text-ds-text-base">
            {t('agents.library-no-results')}
          </p>
        )}
        <ul ref={list} className="relative" style={{ height: listed.length * ROW_HEIGHT }}>
          {listed.slice(first, end).map((entry, offset) => {
            const name = entry.kind === 'space' ? `${entry.name} · ${entry.spaceName}` : entry.name;
            const isSelected = entry.id === selectedSkillId;
            return (
              <li
                key={entry.id}
                className="absolute inset-x-0"
                style={{ top: (first + offset) * ROW_HEIGHT }}
              >
                <SidebarNavItem
                  leading={<IconGlyph icon={Blocks} />}
                  label={name}
                  ariaLabel={name}
                  tooltip={name}
                  active={isSelected}
                  ariaCurrentPage={isSelected}
                  onClick={() => onSelectSkill(entry.id)}
                />
              </li>
            );
          })}
        </ul>
      </nav>
    </div>
  );
}
