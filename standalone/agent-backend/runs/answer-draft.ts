import { randomUUID } from 'node:crypto';
import type { NewEvent } from './journal.ts';

/** How often the user sees more of an answer. Each piece is an event of the journal. */
const PIECE_MS = 150;

/**
 * What the user sees of an answer while it is being written. Once it is whole, a step with the same
 * `message_id` takes its place.
 */
export class AnswerDraft {
  private id: string | undefined;
  private read = () => '';
  private shown = '';
  private timer: NodeJS.Timeout | undefined;

  /** `going` resolves once the user lets the run go on; it is null unless they have paused it. */
  constructor(
    private readonly record: (event: NewEvent) => void,
    private readonly going: () => Promise<void> | null,
  ) {}

  get text(): string {
    return this.read();
  }

  /** `read` returns the text so far. If it is empty, what the user has seen is withdrawn. */
  write(read: () => string): void {
    this.read = read;
    this.timer ??= setTimeout(() => void this.show(), PIECE_MS);
  }

  /** Returns what belongs into the step that takes its place. */
  end(): { message_id?: string } {
    const { id: message_id } = this;
    clearTimeout(this.timer);
    this.id = undefined;
    this.timer = undefined;
    this.read = () => '';
    this.shown = '';
    // An answer that came at once has no draft.
    return message_id ? { message_id } : {};
  }

  private async show(): Promise<void> {
    await this.going();
    const { text, shown } = this;
    this.timer = undefined;
    if (text === shown) return;
    this.id ??= randomUUID();
    const message_id = this.id;
    const isMore = shown !== '' && text.startsWith(shown);
    try {
      this.record(
        isMore
          ? {
              event_type: 'message.delta',
              payload: { message_id, delta: text.slice(shown.length) },
            }
          : // Also if the model has begun anew.
            {
              event_type: 'message.created',
              payload: { message_id, role: 'assistant', message_purpose: 'final', content: text },
            },
      );
      this.shown = text;
    } catch {
      // For example because the disk is full. The next piece makes up for it, or the run's next step fails.
    }
  }
}
