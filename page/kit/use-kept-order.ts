import { useRef } from 'react';

/**
 * Keeps the rows of a list in their places as long as it is open, because the user may be about to click one. New
 * ones come last.
 */
export function useKeptOrder<Item>(items: readonly Item[], idOf: (item: Item) => string): Item[] {
  const places = useRef(new Map<string, number>()).current;
  for (const item of items) {
    if (!places.has(idOf(item))) places.set(idOf(item), places.size);
  }
  const placeOf = (item: Item) => places.get(idOf(item)) ?? 0;
  return items.toSorted((one, other) => placeOf(one) - placeOf(other));
}
