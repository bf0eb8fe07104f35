import { type RefObject, useEffect, useRef, useState } from 'react';

/** How long a confirmation takes to fade out; until then it returns the focus itself. */
const QUESTION_GONE_MS = 300;

/**
 * Keeps the keyboard's place in a long list. The item with the focus must stay rendered, marked with its id
 * as `data-item`. When it was deleted, the focus goes to its neighbour, or to what stands in place of an empty
 * list.
 */
export function useListFocus<Item>(
  list: RefObject<HTMLElement | null>,
  items: readonly Item[],
  idOf: (item: Item) => string,
) {
  const [focusedId, setFocusedId] = useState<string>();
  const place = useRef(0);

  // biome-ignore lint/correctness/useExhaustiveDependencies: an id never changes.
  useEffect(() => {
    if (focusedId === undefined) return;
    const current = items.findIndex((item) => idOf(item) === focusedId);
    if (current >= 0) {
      place.current = current;
      return;
    }
    const next = items[Math.min(place.current, items.length - 1)];
    const timer = setTimeout(() => {
      setFocusedId(undefined);
      if (document.activeElement !== document.body) return;
      const neighbour = next
        ? list.current?.querySelector(`[data-item="${CSS.escape(idOf(next))}"]`)
        : list.current;
      // Prefers the item's link, because its name tells the user where they are.
      const target = neighbour?.querySelector('a') ?? neighbour?.querySelector('button');
      // The user may have scrolled on while it was being deleted.
      target?.focus({ preventScroll: true });
    }, QUESTION_GONE_MS);
    return () => clearTimeout(timer);
  }, [items, focusedId, list]);

  return { focusedId, setFocusedId };
}
