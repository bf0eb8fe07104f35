/*
 * Lists the places of the home page: Spaces first, then the settings sections in the groups that
 * settingsNavigation returns. The component holds no selection of its own; the active entry comes
 * in as a prop and a click only calls back. Counts are gathered by hooks on each render and shown
 * as small pills, which stay away while a number isn't known.
 */
import { LayoutGrid } from 'lucide-react';
import type { ReactNode } from 'react';
import { useTranslation } from 'react-i18next';
import { useConnectorCount } from '#page/connectors/index.ts';
import type { SettingsSectionId } from '#page/foundation/settings-request.ts';
import { formatNumber } from '#page/foundation/texts/formats.ts';
import { IconGlyph } from '#page/kit/components/icon-glyph.tsx';
import {
  SidebarGroup,
  SidebarPanel,
  SidebarScrollArea,
  SidebarSection,
} from '#page/kit/components/sidebar.tsx';
import { SidebarNavItem } from '#page/kit/components/sidebar-nav-item.tsx';
import {
  prefetchSettingsSection,
  settingsNavigation,
  useSettingsCount,
} from '#page/settings/index.ts';
import { useSkillCount } from '#page/skills/index.ts';
import { useListedSpaces } from './use-listed-spaces.ts';

interface HomeSidebarProps {
  /**
   * Either the Spaces or one settings section, so exactly one kind of entry can be marked as the
   * current page.
   */
  activeSection: 'spaces' | SettingsSectionId;
  onShowSpaces: () => void;
  onShowSettings: (section: SettingsSectionId) => void;
}

export function HomeSidebar({ activeSection, onShowSpaces, onShowSettings }: HomeSidebarProps) {
  const { t } = useTranslation();
  // Undefined while there is no list yet, which leaves the pill out instead of showing a wrong 0.
  const spaceCount = useListedSpaces()?.length;
  // Looked up by section id below; a section without an entry gives undefined and so gets no pill.
  const counts = useSectionCounts();
  return (
    <SidebarPanel ariaLabel={t('layout.home')}>
      <SidebarSection grow="fill">
        <SidebarScrollArea role="navigation" ariaLabel={t('layout.home')} className="gap-4 pt-2">
          <SidebarGroup label={t('layout.home')}>
            <SidebarNavItem
              active={activeSection === 'spaces'}
              ariaCurrentPage={activeSection === 'spaces'}
              leading={<IconGlyph icon={LayoutGrid} />}
              label={t('layout.spaces')}
              ariaLabel={t('layout.spaces')}
              trailing={<CountPill count={spaceCount} />}
              onClick={onShowSpaces}
            />
          </SidebarGroup>
          {settingsNavigation().map(({ scope, labelKey, items }) => (
            <SidebarGroup key={scope} label={t(labelKey)}>
              {items.map(({ id, labelKey: key, icon }) => (
                <SidebarNavItem
                  key={id}
                  active={id === activeSection}
                  ariaCurrentPage={id === activeSection}
                  leading={<IconGlyph icon={icon} />}
                  label={t(key)}
                  ariaLabel={t(key)}
                  trailing={<CountPill count={counts[id]} />}
                  onClick={() => onShowSettings(id)}
                  onPointerEnter={() => prefetchSettingsSection(id)}
                  onFocus={() => prefetchSettingsSection(id)}
                />
              ))}
            </SidebarGroup>
          ))}
        </SidebarScrollArea>
      </SidebarSection>
    </SidebarPanel>
  );
}

/**
 * The hooks are called unconditionally and in a fixed order, as React requires, and not inside the
 * loop over the navigation. To count another section, add a line here; the type accepts only ids
 * of settings sections.
 */
function useSectionCounts(): Partial<Record<SettingsSectionId, number | null>> {
  return {
    skills: useSkillCount(),
    connectors: useConnectorCount(),
    'browser-connections': useSettingsCount('browser-connections'),
    cookies: useSettingsCount('cookies'),
  };
}

/** Renders nothing until the section's entries have been counted. */
function CountPill({ count }: { count?: number | null }): ReactNode {
  // Compares with undefined and null rather than testing for a falsy value, because 0 is a real
  // count: an empty section shows "0", one that hasn't been counted shows nothing.
  if (count === undefined || count === null) return null;
  return (
    <span className="shrink-0 rounded-full bg-ds-neutral-muted-default px-1.5 font-medium text-ds-ink-muted-default text-ds-text-meta tabular-nums">
      {formatNumber(count)}
    </span>
  );
}
