import { useEffect, useRef, useState } from 'react';

/** Long enough to get from the button to what it has opened. */
const CLOSE_DELAY_MS = 150;

/** A popover that is open while the pointer is on its button or on itself: both get `hover`. */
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
