import { closeSync, existsSync, mkdirSync, openSync, readFileSync } from 'node:fs';
import { dirname } from 'node:path';
import type { RunEvent } from '#api/run-stream.ts';
import { appendLine, readWholeLines } from '#disk/append-line.ts';

/** What the writer of an event leaves to the journal. */
export type NewEvent = Pick<RunEvent, 'event_type' | 'payload'> &
  Partial<Pick<RunEvent, 'legacy_step'>>;

export type Follower = (event: RunEvent, line: string) => void;

/** Everything that happened in one run, one event a line, in a file that only grows. */
export class Journal {
  private length: number;
  private descriptor: number | null = null;
  private readonly followers = new Set<Follower>();

  constructor(
    private readonly file: string,
    private readonly run: { run_id: string; project_id: string },
  ) {
    this.length = readWholeLines(file).length;
  }

  /** The sequence of the last event. */
  get lastSequence(): number {
    return this.length;
  }

  /** Kept for good when it returns. */
  append({ event_type, payload, legacy_step = null }: NewEvent): RunEvent {
    const sequence = this.length + 1;
    const event: RunEvent = {
      event_id: `${this.run.run_id}:${sequence}`,
      project_id: this.run.project_id,
      run_id: this.run.run_id,
      sequence,
      run_version: sequence,
      event_type,
      payload,
      legacy_step,
      created_at: Date.now() / 1000,
      origin: 'local',
    };
    const line = JSON.stringify(event);
    this.descriptor ??= this.openFile();
    appendLine(this.descriptor, line);
    this.length = sequence;
    for (const follow of this.followers) follow(event, line);
    return event;
  }

  /** Events after this sequence as lines of JSON: nobody needs to parse them to send them on. */
  linesAfter(sequence: number, limit = Number.POSITIVE_INFINITY): string[] {
    // No event is ever missing, so an event's line is its sequence.
    return this.readLines().slice(sequence, sequence + limit);
  }

  follow(follower: Follower): () => void {
    this.followers.add(follower);
    return () => this.followers.delete(follower);
  }

  /** A later event opens the file again. */
  close(): void {
    if (this.descriptor !== null) closeSync(this.descriptor);
    this.descriptor = null;
  }

  private openFile(): number {
    mkdirSync(dirname(this.file), { recursive: true, mode: 0o700 });
    return openSync(this.file, 'a', 0o600);
  }

  private readLines(): string[] {
    if (!existsSync(this.file)) return [];
    return readFileSync(this.file, 'utf8').split('\n').slice(0, -1);
  }
}
