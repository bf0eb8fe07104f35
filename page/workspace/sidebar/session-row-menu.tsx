/*
 * Renders the menu of one session row, with entries to pin, end and delete the session. The caller
 * keeps the open state; the menu reports that it should close, and passes the session's id to the
 * handler of the chosen entry. The two id functions tie this menu to the button in the row, so
 * both sides have to take their ids from here.
 */
import { CircleCheckBig, Pin, Trash2 } from 'lucide-react';
import type { Translate } from '#page/foundation/texts/translation.ts';
import {
  DropdownMenu,
  DropdownMenuContent,
  DropdownMenuItem,
  DropdownMenuSeparator,
  DropdownMenuTrigger,
} from '#page/kit/components/dropdown-menu.tsx';
import { IconGlyph } from '#page/kit/components/icon-glyph.tsx';
import type { SessionListItem } from './session-rows.ts';

/** An entry is disabled if its handler is missing. */
export interface SessionRowHandlers {
  onPinSession?: (id: string) => void;
  onEndSession?: (id: string) => void;
  onDeleteSession?: (id: string) => void;
}

/**
 * The row's button must carry this id, because the focus returns to it when the menu closes. The
 * session 'a1' gives 'session-menu-a1'.
 */
export function menuButtonId(sessionId: string): string {
  return `session-menu-${sessionId}`;
}

/**
 * Extends the button's id, so the session 'a1' gives 'session-menu-a1-entries'.
 */
export function menuId(sessionId: string): string {
  return `${menuButtonId(sessionId)}-entries`;
}

interface Props extends SessionRowHandlers {
  session: SessionListItem;
  isOpen: boolean;
  /**
   * Called when the menu asks to close, but not when it asks to open.
   */
  onClose: () => void;
  t: Translate;
}

export function SessionRowMenu({
  session: { id, pinned, achieved },
  isOpen,
  onClose,
  t,
  onPinSession,
  onEndSession,
  onDeleteSession,
}: Props) {
  return (
    <DropdownMenu open={isOpen} onOpenChange={(open) => !open && onClose()}>
      {/* Only positions the menu. The actual button belongs to the row. */}
      <DropdownMenuTrigger asChild>
        <span aria-hidden className="pointer-events-none -ms-7 h-6 w-7 shrink-0" />
      </DropdownMenuTrigger>
      <DropdownMenuContent
        id={menuId(id)}
        align="start"
        sideOffset={6}
        onCloseAutoFocus={(event) => {
          // Otherwise the focus would go to the trigger, which is the hidden span and not the
          // row's button.
          event.preventDefault();
          // A dialog that the menu opened has the focus.
          if (document.activeElement !== document.body) return;
          // Found by id, because a session that was just pinned now has another row.
          document.getElementById(menuButtonId(id))?.focus();
        }}
      >
        <DropdownMenuItem disabled={!onPinSession} onSelect={() => onPinSession?.(id)}>
          <IconGlyph
            icon={Pin}
            className={pinned ? 'fill-current text-ds-accent-default-default' : undefined}
          />
          {t(pinned ? 'layout.unpin' : 'layout.pin')}
        </DropdownMenuItem>
        <DropdownMenuItem disabled={!onEndSession || achieved} onSelect={() => onEndSession?.(id)}>
          <IconGlyph icon={CircleCheckBig} />
          {t('layout.achieve-project')}
        </DropdownMenuItem>
        <DropdownMenuSeparator />
        <DropdownMenuItem
          disabled={!onDeleteSession}
          className="text-ds-error-text"
          onSelect={() => onDeleteSession?.(id)}
        >
          <IconGlyph icon={Trash2} />
          {t('layout.delete-project')}
        </DropdownMenuItem>
      </DropdownMenuContent>
    </DropdownMenu>
  );
}
