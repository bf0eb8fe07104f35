/** Calls `act` for each item, but for no more than `limit` of them at a time. */
export async function inParallel<Item>(
  items: Iterable<Item>,
  limit: number,
  act: (item: Item) => Promise<unknown>,
): Promise<void> {
  const waiting = [...items].values();
  async function work(): Promise<void> {
    for (let next = waiting.next(); !next.done; next = waiting.next()) await act(next.value);
  }
  await Promise.all(Array.from({ length: limit }, work));
}
