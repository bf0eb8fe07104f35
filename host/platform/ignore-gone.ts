/**
 * For work on a page, frame or window that may go away at any time, when a failure no longer
 * matters.
 */
export function ignoreGone(work: Promise<unknown>): void {
  work.catch(() => {});
}
