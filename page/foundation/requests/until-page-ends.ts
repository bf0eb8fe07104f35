/** More than a page has left once its requests have been broken off. */
const LAST_MOMENTS_MS = 5000;

let isBeingLeft = false;
globalThis.addEventListener?.('beforeunload', () => {
  isBeingLeft = true;
});

/**
 * Call this when a connection is lost. A browser breaks off a page's requests just before the page ends. If
 * they counted as failed, the page would undo what the next one is to go on with.
 */
export async function untilPageEnds(): Promise<void> {
  if (!isBeingLeft) return;
  await new Promise((resolve) => setTimeout(resolve, LAST_MOMENTS_MS));
  // The user has stayed.
  isBeingLeft = false;
}
