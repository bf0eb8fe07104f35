/** Characters that may wait for the page before the shell is kept from printing more. */
const LIMIT = 256 * 1024;

interface OutputOptions {
  /** Settles when the page can take more. */
  deliver(text: string): Promise<void>;
  /** Keep the shell from printing, and let it go on. */
  pause(): void;
  resume(): void;
}

/**
 * Takes a terminal's output to the page in its order. The first piece leaves at once, so that typing
 * feels direct; what comes while the page is busy leaves together.
 */
export function createOutput({ deliver, pause, resume }: OutputOptions) {
  let waiting = '';
  let isPaused = false;
  let delivery: Promise<void> | null = null;

  async function deliverWaiting(): Promise<void> {
    while (waiting) {
      const text = waiting;
      waiting = '';
      if (isPaused) resume();
      isPaused = false;
      await deliver(text);
    }
    delivery = null;
  }

  return {
    add(text: string): void {
      waiting += text;
      if (waiting.length >= LIMIT && !isPaused) {
        isPaused = true;
        pause();
      }
      delivery ??= deliverWaiting();
    },
    /** Settles when the page has taken everything. */
    delivered: async () => delivery,
  };
}
