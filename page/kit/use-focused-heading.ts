import { useEffect, useRef } from 'react';

/**
 * Returns a reference for a page's heading, which gets the focus when the page opens, and again when it shows
 * another item. Keyboard users continue from there.
 */
export function useFocusedHeading(itemId?: string) {
  const heading = useRef<HTMLHeadingElement>(null);
  // biome-ignore lint/correctness/useExhaustiveDependencies: once for each item.
  useEffect(() => heading.current?.focus({ preventScroll: true }), [itemId]);
  return heading;
}
