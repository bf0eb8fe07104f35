import { useEffect, useRef } from 'react';
import { isKeyboardInUse } from './keyboard-in-use.ts';

/**
 * Returns a reference for a page's heading, which gets the focus when the page opens, and again when it shows
 * another item. Keyboard users continue from there.
 */
export function useFocusedHeading(itemId?: string) {
  const heading = useRef<HTMLHeadingElement>(null);
  // biome-ignore lint/correctness/useExhaustiveDependencies: once for each item.
  useEffect(() => {
    // The page may have loaded late, and the user be searching in the list beside it.
    if (!isKeyboardInUse(heading.current)) heading.current?.focus({ preventScroll: true });
  }, [itemId]);
  return heading;
}
