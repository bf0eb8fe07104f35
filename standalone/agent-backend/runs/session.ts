import type { ChatStep } from '#api/run-stream.ts';

/**
 * What the page's stream of one session carries: the steps of its tasks, one after the other. A page
 * that asks again for a run gets them from the first on.
 */
export class Session {
  private readonly steps: ChatStep[] = [];
  private readonly readers = new Set<(step: ChatStep) => void>();
  private readonly ending = new AbortController();
  private lastReadAt = Date.now();

  /** Aborts when no further step will come. */
  readonly ended = this.ending.signal;

  send(step: ChatStep): void {
    this.steps.push(step);
    for (const read of this.readers) read(step);
  }

  /** Passes on every step, those to come too. Returns a function that stops it. */
  read(reader: (step: ChatStep) => void): () => void {
    for (const step of this.steps) reader(step);
    this.readers.add(reader);
    return () => {
      this.readers.delete(reader);
      this.lastReadAt = Date.now();
    };
  }

  /** For how long no page has had it open, in milliseconds. */
  unreadFor(): number {
    return this.readers.size > 0 ? 0 : Date.now() - this.lastReadAt;
  }

  end(): void {
    this.ending.abort();
    this.readers.clear();
  }
}
