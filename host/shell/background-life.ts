const CHECK_INTERVAL_MS = 10_000;

interface BackgroundLifeOptions {
  /** Absent: nothing can run without a window. */
  hasUnfinishedRuns?(): Promise<boolean>;
  shutDown(): void;
}

/**
 * Keeps the host alive without a window for as long as the backend has work to finish. Returns the
 * function that calls this off because a window is open again.
 */
export function liveOnInBackground({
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
    // A backend that hasn't answered since the last check counts as gone.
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
