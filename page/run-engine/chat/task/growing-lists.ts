/**
 * The long lists of tasks that were copied since anybody looked. They may change in place: copied for
 * each of its steps, the log of a run of 50,000 events would take minutes.
 */
let unseen = new WeakSet<readonly unknown[]>();

/** Call this before anybody keeps a list. From now on, its next change makes a copy. */
export function keepLists(): void {
  unseen = new WeakSet();
}

export function withMore<Item>(list: Item[], item: Item): Item[] {
  const own = ownCopy(list);
  own.push(item);
  return own;
}

/** Puts an item at the end, in place of an older one that says the same. */
export function withNewest<Item>(
  list: Item[],
  item: Item,
  saysSame: (older: Item) => boolean,
): Item[] {
  const own = ownCopy(list);
  const index = own.findLastIndex(saysSame);
  if (index >= 0) own.splice(index, 1);
  own.push(item);
  return own;
}

/** Returns the same list if it has no such item. */
export function withChanged<Item>(
  list: Item[],
  index: number,
  change: (item: Item) => Partial<Item>,
): Item[] {
  const item = list[index];
  if (!item) return list;
  const own = ownCopy(list);
  own[index] = { ...item, ...change(item) };
  return own;
}

function ownCopy<Item>(list: Item[]): Item[] {
  if (unseen.has(list)) return list;
  const copy = [...list];
  unseen.add(copy);
  return copy;
}
