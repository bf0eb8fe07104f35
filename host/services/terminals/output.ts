/** How many characters may be waiting for the page before the shell is paused. */
const LIMIT = 256 * 1024;

interface OutputOptions {
  /** Resolves when the page is ready for more. */
  deliver(text: string): Promise<void>;
  /** Stops the shell from printing until `resume`. */
  pause(): void;
  resume(): void;
}

/**
 * Delivers a terminal's output to the page in order. The first chunk is sent at once, so that
 * typing feels immediate; output that arrives while the page is busy is sent together.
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
    /** Resolves when the page has received everything. */
    delivered: async () => delivery,
  };
}
