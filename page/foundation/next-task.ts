/** Calls `run` after the page has had a turn, sooner than a timer would. Returns a function that cancels it. */
export function scheduleNextTask(run: () => void): () => void {
  const { port1, port2 } = new MessageChannel();
  const close = () => port1.close();
  port1.onmessage = () => {
    close();
    run();
  };
  port2.postMessage(null);
  return close;
}

/** The page may be busy for this long without anybody noticing. */
export const MAX_SLICE_MS = 8;

/** Handles the items a few at a time, to keep the page responsive. */
export async function inSlices<Item>(
  items: Iterable<Item>,
  handle: (item: Item) => void,
  schedule: typeof scheduleNextTask = scheduleNextTask,
): Promise<void> {
  let start = performance.now();
  for (const item of items) {
    handle(item);
    if (performance.now() - start < MAX_SLICE_MS) continue;
    await new Promise<void>((resolve) => schedule(resolve));
    start = performance.now();
  }
}
