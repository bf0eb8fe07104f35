/*
 * Draws one session as a row with two buttons, one that opens the session and one for its menu.
 * The row itself only keeps the state of the menu; the handlers and the translation function come
 * from the list. The menu is mounted when first opened and stays so from then on.
 */
import { Ellipsis } from 'lucide-react';
import { memo, useState } from 'react';
import type { Translate } from '#page/foundation/texts/translation.ts';
import { AutomationIcon } from '#page/kit/automation-icon.ts';
import { joinClassNames } from '#page/kit/components/class-names.ts';
import { IconGlyph } from '#page/kit/components/icon-glyph.tsx';
import { sidebarNavItemClass } from '#page/kit/components/sidebar-nav-item.tsx';
import {
  menuButtonId,
  menuId,
  type SessionRowHandlers,
  SessionRowMenu,
} from './session-row-menu.tsx';
import type { SessionListItem } from './session-rows.ts';
import { SessionStatusIcon, sessionStatusLabel } from './session-status-icon.tsx';

interface Props extends SessionRowHandlers {
  /**
   * Compared by identity in memo, as are the handlers: a list that passes new ones makes its rows
   * render again.
   */
  session: SessionListItem;
  active: boolean;
  onSessionClick: (id: string) => void;
  panelListHover?: boolean;
  /**
   * Comes from the list, so that the rows don't each call the translation hook.
   */
  t: Translate;
}

/**
 * Scrolling through thousands of sessions mounts dozens of rows at once, so each is minimal: its
 * menu is only created when opened, and the whole list shares one tooltip.
 */
export const SessionListRow = memo(function SessionListRow({
  session,
  active,
  onSessionClick,
  panelListHover = false,
  t,
  ...handlers
}: Props) {
  const [isMenuOpen, setIsMenuOpen] = useState(false);
  // Never returns to false, so a closed menu sees isOpen change instead of being removed at once.
  const [hasMenu, setHasMenu] = useState(false);
  // The id also makes up the DOM id of the menu button, by which deleteSessionOfRow finds the row
  // and its neighbours.
  const { id, title, lead, source } = session;
  // An open menu keeps its row highlighted, even when the pointer has left the row.
  const isMarked = active || isMenuOpen;
  // If there is a label, it is added inside the first button as hidden text, so that a screen
  // reader reads it after the title.
  const status = sessionStatusLabel(lead);
  // The menu button has no width until the row is hovered, holds the focus or has its menu open,
  // which leaves the title the full row before that. It is made narrow and transparent rather than
  // taken out with display: none, because it must remain reachable with Tab.
  return (
    <div
      className={joinClassNames(
        sidebarNavItemClass(isMarked),
        'group/row gap-0 p-0',
        panelListHover && 'hover:bg-ds-neutral-muted-default',
        panelListHover && isMarked && 'bg-ds-neutral-muted-default',
      )}
    >
      <button
        type="button"
        aria-current={active ? 'page' : undefined}
        onClick={() => onSessionClick(id)}
        className="flex h-full min-w-0 flex-1 cursor-pointer items-center gap-3 rounded-[12px] px-3 text-start font-medium text-ds-text-base outline-none focus-visible:ring-2 focus-visible:ring-ds-ring-focus focus-visible:ring-inset"
      >
        <SessionStatusIcon lead={lead} />
        <span dir="auto" className="min-w-0 flex-1 truncate">
          {title}
        </span>
        {source === 'trigger' && (
          <IconGlyph
            icon={AutomationIcon}
            decorative={false}
            role="img"
            aria-label={t('layout.task-source-trigger')}
            className="stroke-ds-icon-warning-default-default"
          />
        )}
        {status && <span className="sr-only">{t(status)}</span>}
      </button>
      <button
        id={menuButtonId(id)}
        type="button"
        aria-label={t('layout.more-actions')}
        aria-haspopup="menu"
        aria-expanded={isMenuOpen}
        aria-controls={isMenuOpen ? menuId(id) : undefined}
        onClick={() => {
          // Both changes go into one render, so the menu is already open when it is first mounted.
          setHasMenu(true);
          setIsMenuOpen(true);
        }}
        className="relative flex h-6 w-0 shrink-0 cursor-pointer items-center justify-center overflow-hidden rounded-full opacity-0 outline-none hover:bg-ds-neutral-muted-default focus-visible:ring-2 focus-visible:ring-ds-ring-focus focus-visible:ring-inset group-focus-within/row:me-1 group-focus-within/row:w-6 group-focus-within/row:opacity-100 group-[:hover]/row:me-1 group-[:hover]/row:w-6 group-[:hover]/row:opacity-100 aria-expanded:me-1 aria-expanded:w-6 aria-expanded:opacity-100"
      >
        <IconGlyph icon={Ellipsis} />
      </button>
      {hasMenu && (
        <SessionRowMenu
          session={session}
          isOpen={isMenuOpen}
          t={t}
          {...handlers}
          onClose={() => setIsMenuOpen(false)}
        />
      )}
    </div>
  );
});
