/** Where the page itself has last scrolled to. */
const ownPlaces = new WeakMap<HTMLElement, number>();

/** Call this after scrolling without the user. */
export function noteOwnScrolling(container: HTMLElement): void {
  ownPlaces.set(container, container.scrollTop);
}

/** Whether the user has moved the chat since the page last did. */
export function hasUserScrolled(container: HTMLElement): boolean {
  return Math.abs(container.scrollTop - (ownPlaces.get(container) ?? 0)) > 1;
}

/** Whether text in it is selected, which the user may be about to copy. */
export function isSelectingIn(container: HTMLElement): boolean {
  const selection = getSelection();
  return selection?.isCollapsed === false && container.contains(selection.anchorNode);
}
