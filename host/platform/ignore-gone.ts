/** A page, a frame or the window may go away while it is spoken to; there is nobody left to tell then. */
export function ignoreGone(work: Promise<unknown>): void {
  work.catch(() => {});
}
