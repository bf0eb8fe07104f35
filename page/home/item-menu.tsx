import { type LucideIcon, MoreHorizontal } from 'lucide-react';
import { type MouseEvent, useId, useRef, useState } from 'react';
import { Button } from '#page/kit/components/button.tsx';
import { joinClassNames } from '#page/kit/components/class-names.ts';
import {
  DropdownMenu,
  DropdownMenuContent,
  DropdownMenuItem,
  DropdownMenuTrigger,
} from '#page/kit/components/dropdown-menu.tsx';

export interface MenuAction {
  label: string;
  icon: LucideIcon;
  onSelect: () => void;
  isDisabled?: boolean;
  isDestructive?: boolean;
}

interface Point {
  x: number;
  y: number;
}

/** The state of an item's menu, which a right click anywhere on the item opens too. */
export function useItemMenu() {
  const [isOpen, setIsOpen] = useState(false);
  const [pointer, setPointer] = useState<Point | null>(null);
  return {
    isOpen,
    /** Null when the menu opens at its button. */
    pointer,
    open() {
      setPointer(null);
      setIsOpen(true);
    },
    openAtPointer(event: MouseEvent) {
      event.preventDefault();
      setPointer({ x: event.clientX, y: event.clientY });
      setIsOpen(true);
    },
    close: () => setIsOpen(false),
  };
}

/** Whether a click on an item hit none of its buttons. Clicks in its menu arrive there too. */
export function isOnItem({ target, currentTarget }: MouseEvent): boolean {
  const pressed = target as Element;
  return currentTarget.contains(pressed) && !pressed.closest('button');
}

interface ItemMenuProps {
  /** For screen readers. */
  label: string;
  menu: ReturnType<typeof useItemMenu>;
  /** Asked for while the menu is open. */
  listActions: () => MenuAction[];
  className?: string;
}

export function ItemMenu({ label, menu, listActions, className }: ItemMenuProps) {
  const button = useRef<HTMLButtonElement>(null);
  const menuId = useId();
  const { isOpen, pointer } = menu;
  return (
    <span className={joinClassNames('relative flex shrink-0', className)}>
      <Button
        ref={button}
        variant="ghost"
        size="xs"
        buttonContent="icon-only"
        buttonRadius="full"
        aria-label={label}
        aria-haspopup="menu"
        aria-expanded={isOpen}
        aria-controls={isOpen ? menuId : undefined}
        onClick={menu.open}
        className="aria-expanded:bg-ds-neutral-strong-default"
      >
        <MoreHorizontal aria-hidden />
      </Button>
      <DropdownMenu open={isOpen} onOpenChange={(open) => !open && menu.close()} modal={!pointer}>
        {/* Only positions the menu. */}
        <DropdownMenuTrigger asChild>
          <span
            aria-hidden
            className={joinClassNames(
              'pointer-events-none',
              pointer ? 'fixed' : 'absolute inset-0',
            )}
            style={pointer ? { left: pointer.x, top: pointer.y } : undefined}
          />
        </DropdownMenuTrigger>
        <DropdownMenuContent
          id={menuId}
          aria-label={label}
          align="start"
          // A menu right under the pointer would take the button's release for a choice.
          alignOffset={pointer ? 2 : 0}
          sideOffset={pointer ? 2 : 6}
          onCloseAutoFocus={(event) => {
            event.preventDefault();
            // What was chosen may have opened a dialog.
            if (document.activeElement === document.body) {
              button.current?.focus({ preventScroll: true });
            }
          }}
        >
          {isOpen &&
            listActions().map(({ icon: Icon, ...action }) => (
              <DropdownMenuItem
                key={action.label}
                disabled={action.isDisabled}
                className={action.isDestructive ? 'text-ds-error-text' : undefined}
                onSelect={action.onSelect}
              >
                <Icon aria-hidden />
                {action.label}
              </DropdownMenuItem>
            ))}
        </DropdownMenuContent>
      </DropdownMenu>
    </span>
  );
}
