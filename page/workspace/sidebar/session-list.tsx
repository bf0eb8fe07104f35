/*
 * Shows the sidebar's button for a new session and, below it, the sessions in a pinned and an
 * unpinned group. Each group is a collapsible section with its own SessionItemList, which places
 * rows by their index and renders those near the visible area, plus the focused and the active
 * one. The handlers for the rows pass through both components unchanged.
 */
import { Plus } from 'lucide-react';
import { useEffect, useRef, useState } from 'react';
import { useTranslation } from 'react-i18next';
import { IconGlyph } from '#page/kit/components/icon-glyph.tsx';
import { ShortcutTooltipContent } from '#page/kit/components/shortcut-tooltip-content.tsx';
import { SidebarScrollArea, SidebarSection } from '#page/kit/components/sidebar.tsx';
import { SidebarNavItem } from '#page/kit/components/sidebar-nav-item.tsx';
import { useVisibleRows } from '#page/kit/visible-rows.ts';
import { CollapsibleSection } from './collapsible-section.tsx';
import { RowTooltip, useRowTooltip } from './row-tooltip.tsx';
import { SessionListRow } from './session-list-row.tsx';
import type { SessionRowHandlers } from './session-row-menu.tsx';
import type { SessionListItem } from './session-rows.ts';

interface SessionListProps extends SessionRowHandlers {
  sessions: SessionListItem[];
  activeSessionId: string | null;
  onSessionClick: (id: string) => void;
  onNewSession: () => void;
  newSessionActive: boolean;
}

/** A button that starts a session, followed by the existing ones. */
export function SessionList({
  sessions,
  onNewSession,
  newSessionActive,
  ...rows
}: SessionListProps) {
  const { t } = useTranslation();
  // Filtering keeps the caller's order within each group, and an empty group is left out below. A
  // session that is pinned or unpinned changes its parent, so its row is mounted anew.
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

/**
 * Must match the height at which a row is drawn, since each position and the list's full height
 * are multiples of it: the row at index 10 starts at 340 pixels, and 1000 sessions take up 34,000.
 */
const ROW_HEIGHT = 34;

interface SessionItemListProps extends SessionRowHandlers {
  sessions: SessionListItem[];
  activeSessionId?: string | null;
  onSessionClick: (id: string) => void;
  /** The list is on a panel, whose rows have a darker hover colour. */
  panelListHover?: boolean;
}

/** Renders only the rows near the visible area, since a Space may have thousands. */
export function SessionItemList({ sessions, activeSessionId, ...row }: SessionItemListProps) {
  const { t } = useTranslation();
  const list = useRef<HTMLUListElement>(null);
  // The row at first is rendered, the one at end no longer is.
  const { first, end } = useVisibleRows(list, ROW_HEIGHT);
  // Removing the focused row would also lose the keyboard's position on the page.
  const [focusedId, setFocusedId] = useState<string>();
  const tooltip = useRowTooltip();
  // As a dependency of the effect below, it makes a session that is active before it is listed
  // scroll into view once it arrives. Other changes to the list don't scroll it.
  const isActiveListed = sessions.some(({ id }) => id === activeSessionId);

  // A new session is the first of the list, which may be scrolled.
  useEffect(() => {
    // Also ends here in the group that doesn't hold the active session.
    if (!isActiveListed || !activeSessionId) return;
    // The active row can be found even far from the visible area, because it is rendered
    // regardless of the window. Escaping lets an id contain quotes or backslashes without breaking
    // the selector.
    const active = list.current?.querySelector(`[data-session="${CSS.escape(activeSessionId)}"]`);
    // With nearest, a row that is already fully visible causes no scrolling.
    active?.scrollIntoView({ block: 'nearest' });
  }, [activeSessionId, isActiveListed]);

  // Since most rows of a long list aren't in the document, each one states its place and the full
  // count: at index 41 of 1000 sessions, it is number 42 of 1000. The relative class makes the
  // list the origin for the rows' positions and for the offsets that RowTooltip reads. The focused
  // id isn't cleared on blur, so the row that last had the focus stays rendered until another one
  // gets it.
  return (
    <ul
      ref={list}
      {...tooltip.handlers}
      className="relative"
      style={{ height: sessions.length * ROW_HEIGHT }}
    >
      {sessions.map(
        (session, index) =>
          ((index >= first && index < end) ||
            session.id === focusedId ||
            session.id === activeSessionId) && (
            <li
              key={session.id}
              data-session={session.id}
              data-title={session.title}
              aria-setsize={sessions.length}
              aria-posinset={index + 1}
              className="absolute inset-x-0"
              style={{ top: index * ROW_HEIGHT }}
              onFocus={() => setFocusedId(session.id)}
            >
              <SessionListRow
                session={session}
                t={t}
                {...row}
                active={session.id === activeSessionId}
              />
            </li>
          ),
      )}
      {tooltip.row && <RowTooltip row={tooltip.row} />}
    </ul>
  );
}
