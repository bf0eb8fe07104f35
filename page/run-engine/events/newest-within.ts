/** Returns the end of the list, as much of it as fits. */
export function newestWithin<Item>(
  items: readonly Item[],
  limits: { count: number; bytes: number },
  bytesOf: (item: Item) => number,
): Item[] {
  let { bytes } = limits;
  const lastSurplus = items.findLastIndex((item, index) => {
    bytes -= bytesOf(item);
    return bytes < 0 || items.length - index > limits.count;
  });
  return items.slice(lastSurplus + 1);
}
