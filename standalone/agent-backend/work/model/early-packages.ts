/** By then, the page has loaded and shows what the user has opened. */
const QUIET_MS = 2000;

let waiting: NodeJS.Timeout | undefined;

/**
 * Loads what every model needs, so that the first task doesn't have to wait for it. Call this with each request of a
 * user who is signed in: it happens once no more have come for a while.
 */
export function loadWhenQuiet(): void {
  waiting ??= setTimeout(load, QUIET_MS).unref();
  waiting.refresh();
}

function load(): void {
  // If one can't be loaded, the task that needs it tells the user.
  Promise.all([import('undici'), import('ai')]).catch(() => {});
}
