import { useRef, useState } from 'react';
import { useTranslation } from 'react-i18next';
import { useVisibleRows } from '#page/kit/visible-rows.ts';
import { RowTooltip, useRowTooltip } from './row-tooltip.tsx';
import { SessionListRow } from './session-list-row.tsx';
import type { SessionRowHandlers } from './session-row-menu.tsx';
import type { SessionListItem } from './session-rows.ts';

const ROW_HEIGHT = 34;

interface Props extends SessionRowHandlers {
  sessions: SessionListItem[];
  activeSessionId?: string | null;
  onSessionClick: (id: string) => void;
  /** The list is on a panel, whose rows have a darker hover colour. */
  panelListHover?: boolean;
}

/** Renders only the rows near the visible area, since a Space may have thousands. */
export function SessionItemList({ sessions, activeSessionId, ...row }: Props) {
  const { t } = useTranslation();
  const list = useRef<HTMLUListElement>(null);
  const { first, end } = useVisibleRows(list, ROW_HEIGHT);
  // Removing the focused row would also lose the keyboard's position on the page.
  const [focusedId, setFocusedId] = useState<string>();
  const tooltip = useRowTooltip();

  return (
    <ul
      ref={list}
      {...tooltip.handlers}
      className="relative"
      style={{ height: sessions.length * ROW_HEIGHT }}
    >
      {sessions.map(
        (session, index) =>
          ((index >= first && index < end) || session.id === focusedId) && (
            <li
              key={session.id}
              data-title={session.title}
              aria-setsize={sessions.length}
              aria-posinset={index + 1}
              className="absolute inset-x-0"
              style={{ top: index * ROW_HEIGHT }}
              onFocus={() => setFocusedId(session.id)}
            >
              <SessionListRow {...{ session, t, ...row }} active={session.id === activeSessionId} />
            </li>
          ),
      )}
      {tooltip.row && <RowTooltip row={tooltip.row} />}
    </ul>
  );
}
