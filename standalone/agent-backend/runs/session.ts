import type { ChatStep } from '#api/run-stream.ts';

interface SentStep {
  id: number;
  step: ChatStep;
}

/**
 * What the page's stream of one session carries: the steps of its tasks, one after the other. A page
 * that lost the connection goes on after the last step that it has.
 */
export class Session {
  private readonly steps: SentStep[] = [];
  private readonly readers = new Set<(step: SentStep) => void>();
  private readonly ending = new AbortController();
  private lastReadAt = Date.now();

  /** Aborts when no further step will come. */
  readonly ended = this.ending.signal;

  send(step: ChatStep): void {
    const sent = { id: this.steps.length + 1, step };
    this.steps.push(sent);
    for (const read of this.readers) read(sent);
  }

  /** Gives every step after this one, those to come too; returns how to stop. */
  read(after: number, reader: (step: SentStep) => void): () => void {
    for (const step of this.steps.slice(after)) reader(step);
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
