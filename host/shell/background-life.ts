const CHECK_INTERVAL_MS = 10_000;

interface BackgroundLifeOptions {
  /** Absent while nothing can be running. */
  hasUnfinishedRuns?(): Promise<boolean>;
  shutDown(): void;
}

/**
 * Keeps the host running without a window while the backend has unfinished work. Returns a function
 * that cancels this when a window opens again.
 */
export function runInBackground({
  hasUnfinishedRuns = async () => false,
  shutDown,
}: BackgroundLifeOptions): () => void {
  let over = false;
  let isWaiting = false;

  function callOff(): void {
    over = true;
    clearInterval(timer);
  }

  async function check(): Promise<void> {
    // A backend that hasn't answered since the last check is taken for dead.
    const hasWork = !isWaiting && (await ask());
    if (over || hasWork) return;
    callOff();
    shutDown();
  }

  async function ask(): Promise<boolean> {
    isWaiting = true;
    try {
      return await hasUnfinishedRuns();
    } catch {
      return false;
    } finally {
      isWaiting = false;
    }
  }

  const timer = setInterval(check, CHECK_INTERVAL_MS);
  void check();
  return callOff;
}
