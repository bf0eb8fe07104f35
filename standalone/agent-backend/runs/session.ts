import type { ChatStep } from '#api/run-stream.ts';

/**
 * The stream of one session's steps, across all its tasks. A page that reconnects gets them from
 * the beginning.
 */
export class Session {
  private readonly steps: ChatStep[] = [];
  private readonly readers = new Set<(step: ChatStep) => void>();
  private readonly ending = new AbortController();
  private lastReadAt = Date.now();

  /** Aborts when there won't be any more steps. */
  readonly ended = this.ending.signal;

  send(step: ChatStep): void {
    this.steps.push(step);
    for (const read of this.readers) read(step);
  }

  /** Passes on all steps, past and future. Returns a function that stops this. */
  read(reader: (step: ChatStep) => void): () => void {
    for (const step of this.steps) reader(step);
    this.readers.add(reader);
    return () => {
      this.readers.delete(reader);
      this.lastReadAt = Date.now();
    };
  }

  /** How long no page has been reading, in milliseconds. */
  unreadFor(): number {
    return this.readers.size > 0 ? 0 : Date.now() - this.lastReadAt;
  }

  end(): void {
    this.ending.abort();
    this.readers.clear();
  }
}
