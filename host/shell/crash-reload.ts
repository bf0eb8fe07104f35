const MAXIMUM_RELOADS = 3;
const PERIOD_MS = 60_000;

interface CrashReloadOptions {
  reload(): void;
  /** Offers "Reload" to the user. */
  askUser(): void;
}

/** Returns a function to call when the page is lost. It reloads the page, but not again and again. */
export function createCrashReload({ reload, askUser }: CrashReloadOptions): () => void {
  let reloads: number[] = [];
  return () => {
    const now = Date.now();
    reloads = reloads.filter((at) => now - at < PERIOD_MS);
    if (reloads.length >= MAXIMUM_RELOADS) return askUser();
    reloads.push(now);
    reload();
  };
}
