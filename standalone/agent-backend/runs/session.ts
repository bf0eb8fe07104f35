import type { ChatStep } from '#api/run-stream.ts';

interface SentStep {
  runId: string;
  step: ChatStep;
}

/** The stream of one session's steps, across all its tasks. */
export class Session {
  private readonly sent: SentStep[] = [];
  private readonly readers = new Set<(sent: SentStep) => void>();
  private readonly ending = new AbortController();
  private lastReadAt = Date.now();

  /** Aborts when there won't be any more steps. */
  readonly ended = this.ending.signal;

  send(runId: string, step: ChatStep): void {
    const sent = { runId, step };
    this.sent.push(sent);
    for (const read of this.readers) read(sent);
  }

  /**
   * Passes on all steps, past and future, from the beginning of the run that the page has asked for: it would
   * take those of earlier ones for steps of this run. Returns a function that stops this.
   */
  read(firstRunId: string, take: (step: ChatStep) => void): () => void {
    let hasBegun = false;
    const read = ({ runId, step }: SentStep) => {
      hasBegun ||= runId === firstRunId;
      if (hasBegun) take(step);
    };
    for (const sent of this.sent) read(sent);
    this.readers.add(read);
    return () => {
      this.readers.delete(read);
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
