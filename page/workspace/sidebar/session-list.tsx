import { Plus } from 'lucide-react';
import { useTranslation } from 'react-i18next';
import { IconGlyph } from '#page/kit/components/icon-glyph.tsx';
import { ShortcutTooltipContent } from '#page/kit/components/shortcut-tooltip-content.tsx';
import { SidebarScrollArea, SidebarSection } from '#page/kit/components/sidebar.tsx';
import { SidebarNavItem } from '#page/kit/components/sidebar-nav-item.tsx';
import { CollapsibleSection } from './collapsible-section.tsx';
import { SessionItemList } from './session-item-list.tsx';
import type { SessionRowHandlers } from './session-row-menu.tsx';
import type { SessionListItem } from './session-rows.ts';

interface Props extends SessionRowHandlers {
  sessions: SessionListItem[];
  activeSessionId: string | null;
  onSessionClick: (id: string) => void;
  onNewSession: () => void;
  newSessionActive: boolean;
}

/** A button that starts a session, followed by the existing ones. */
export function SessionList({ sessions, onNewSession, newSessionActive, ...rows }: Props) {
  const { t } = useTranslation();
  const groups = [
    { label: t('layout.pinned'), sessions: sessions.filter(({ pinned }) => pinned) },
    { label: t('layout.projects'), sessions: sessions.filter(({ pinned }) => !pinned) },
  ];
  return (
    <SidebarSection grow="fill" className="gap-2">
      <SidebarNavItem
        active={newSessionActive}
        ariaCurrentPage={newSessionActive}
        onClick={onNewSession}
        leading={<IconGlyph icon={Plus} />}
        label={t('layout.new')}
        tooltip={<ShortcutTooltipContent label={t('layout.new')} shortcutId="new-project" />}
      />
      <SidebarScrollArea className="gap-2">
        {groups
          .filter((group) => group.sessions.length > 0)
          .map((group) => (
            <CollapsibleSection key={group.label} label={group.label}>
              <SessionItemList {...rows} sessions={group.sessions} />
            </CollapsibleSection>
          ))}
      </SidebarScrollArea>
    </SidebarSection>
  );
}
