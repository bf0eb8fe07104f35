import { useEffect, useRef, useState } from 'react';

/** Long enough to move from the button to the popover. */
const CLOSE_DELAY_MS = 150;

/** A popover that stays open while the pointer is over it or its button. Spread `hover` on both. */
export function useHoverPopover() {
  const [isOpen, setIsOpen] = useState(false);
  const closing = useRef<ReturnType<typeof setTimeout>>(undefined);
  useEffect(() => () => clearTimeout(closing.current), []);
  const hover = {
    onPointerEnter() {
      clearTimeout(closing.current);
      setIsOpen(true);
    },
    onPointerLeave() {
      clearTimeout(closing.current);
      closing.current = setTimeout(setIsOpen, CLOSE_DELAY_MS, false);
    },
  };
  return { isOpen, setIsOpen, hover };
}

/** For its `onOpenAutoFocus`: only its button passes the focus on, since the user may be typing elsewhere. */
export function focusFromButton(event: Event): void {
  if (document.activeElement?.getAttribute('aria-haspopup') !== 'dialog') event.preventDefault();
}
