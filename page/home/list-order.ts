export type SortKey = 'created' | 'updated' | 'name';
type SortDirection = 'asc' | 'desc';

export interface ListOrder {
  sortBy: SortKey;
  sortDirection: SortDirection;
}

export const DEFAULT_ORDER: ListOrder = { sortBy: 'created', sortDirection: 'desc' };

/** Choosing the current key again reverses the order. */
export function chooseSortKey({ sortBy, sortDirection }: ListOrder, chosen: SortKey): ListOrder {
  if (chosen === sortBy) return { sortBy, sortDirection: sortDirection === 'asc' ? 'desc' : 'asc' };
  return { sortBy: chosen, sortDirection: chosen === 'name' ? 'asc' : 'desc' };
}

export type Time = number | string | null | undefined;

/** How a kind of item answers each sort key. */
export interface SortValues<Item> {
  name: (item: Item) => string;
  created: (item: Item) => Time;
  updated: (item: Item) => Time;
}

const names = new Intl.Collator(undefined, { sensitivity: 'base' });

/** Items with equal values stay in their order. */
export function sortItems<Item>(
  items: readonly Item[],
  { sortBy, sortDirection }: ListOrder,
  values: SortValues<Item>,
): Item[] {
  const sign = sortDirection === 'asc' ? 1 : -1;
  if (sortBy === 'name') {
    return items.toSorted((a, b) => sign * names.compare(values.name(a), values.name(b)));
  }
  // Read once for each item, because parsing takes longer than comparing.
  const times = new Map(items.map((item) => [item, toTimestamp(values[sortBy](item))]));
  const timeOf = (item: Item) => times.get(item) ?? 0;
  return items.toSorted((a, b) => sign * (timeOf(a) - timeOf(b)));
}

/** 0 without a valid time: such items count as the oldest. */
export function toTimestamp(time: Time): number {
  if (!time) return 0;
  return new Date(time).getTime() || 0;
}
