/** Ends when the user does something else, so that no tab takes the keyboard from them. */
let waiting: AbortController | undefined;

/** The user has just opened or chosen a tab of the preview. It may take the keyboard when it is shown. */
export function awaitTabFocus(): void {
  stopAwaitingTabFocus();
  const current = new AbortController();
  waiting = current;
  for (const event of ['keydown', 'pointerdown'] as const) {
    globalThis.window?.addEventListener(event, stopAwaitingTabFocus, {
      capture: true,
      signal: current.signal,
    });
  }
}

export function stopAwaitingTabFocus(): void {
  waiting?.abort();
  waiting = undefined;
}

export function isTabFocusAwaited(): boolean {
  return waiting !== undefined;
}
