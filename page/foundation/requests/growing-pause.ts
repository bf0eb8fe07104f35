/** The time between two attempts. It doubles with every failure in a row, up to a limit. */
export class GrowingPause {
  /** Since the last success. */
  failures = 0;

  constructor(
    private readonly firstMs: number,
    private readonly lastMs = Number.POSITIVE_INFINITY,
    /** Up to this much is added at random. */
    private readonly spreadMs = 0,
  ) {}

  /** Counts a failure. Returns the milliseconds until the next attempt. */
  next(): number {
    const pause = Math.min(this.lastMs, this.firstMs * 2 ** this.failures);
    this.failures += 1;
    return pause + Math.floor(Math.random() * this.spreadMs);
  }

  /** Counts a failure. Resolves when the next attempt is due. */
  async wait(): Promise<void> {
    await new Promise((resolve) => setTimeout(resolve, this.next()));
  }

  /** Call this after a success. */
  reset(): void {
    this.failures = 0;
  }
}
