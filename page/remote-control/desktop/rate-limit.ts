const MOST = 5;
const WINDOW_MS = 1000;

/** Limits the number of commands per second. */
export class RateLimit {
  private times: number[] = [];

  /** Resolves to false if there were too many commands. One that `mayWait` passes once there is room. */
  async pass(mayWait: boolean): Promise<boolean> {
    for (;;) {
      const now = Date.now();
      this.times = this.times.filter((time) => now - time < WINDOW_MS);
      const [oldest] = this.times;
      if (this.times.length < MOST || oldest === undefined) {
        this.times.push(now);
        return true;
      }
      if (!mayWait) return false;
      await new Promise((resolve) => setTimeout(resolve, oldest + WINDOW_MS - now));
    }
  }
}
