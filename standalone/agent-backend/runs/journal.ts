import { closeSync, futimesSync, mkdirSync, openSync, readSync } from 'node:fs';
import { dirname } from 'node:path';
import type { RunEvent } from '#api/run-stream.ts';
import {
  appendLine,
  openLines,
  readLineBytes,
  replaceLines,
  splitLines,
} from '#disk/append-line.ts';
import { keepDamagedCopy } from '#disk/damaged-copy.ts';
import { type EventNumbers, repairJournal } from './repair-journal.ts';

/** An event without the fields that the journal adds. */
export type NewEvent = Pick<RunEvent, 'event_type' | 'payload'> &
  Partial<Pick<RunEvent, 'legacy_step'>>;

/** How soon a disk is tried again that had no room for the end of a run. */
const TRY_AGAIN_MS = 5000;

export type Follower = (event: RunEvent, line: string) => void;

/**
 * Everything that happened in one run, as a file with one event per line that is only appended to.
 */
export class Journal {
  /** Where each line begins, in bytes, and where the next one will. */
  private readonly starts = [0];
  private descriptor: number | null = null;
  /** The lines that the disk has refused so far. */
  private unwritten: string[] = [];
  private nextTry: NodeJS.Timeout | undefined;
  private readonly followers = new Set<Follower>();

  constructor(
    private readonly file: string,
    private readonly run: { run_id: string; project_id: string },
  ) {
    let bytes = readLineBytes(file);
    const repaired = repairJournal([...splitLines(bytes)], this.numbersOf);
    if (repaired) {
      keepDamagedCopy(file);
      closeSync(replaceLines(file, repaired, null));
      bytes = readLineBytes(file);
    }
    for (let end = bytes.indexOf('\n'); end >= 0; end = bytes.indexOf('\n', end + 1)) {
      this.starts.push(end + 1);
    }
  }

  /** The sequence number of the last event. */
  get lastSequence(): number {
    return this.lastWritten + this.unwritten.length;
  }

  private get lastWritten(): number {
    return this.starts.length - 1;
  }

  /** The event is on disk when this returns. If the disk refuses it, this throws and nothing has happened. */
  append(event: NewEvent): RunEvent {
    return this.add(event, (line) => this.write([...this.unwritten, line]));
  }

  /** The same for what has happened in any case, such as the end of a run: a full disk gets it later. */
  note(event: NewEvent): RunEvent {
    return this.add(event, (line) => {
      this.unwritten.push(line);
      this.writeRest();
    });
  }

  private add(
    { event_type, payload, legacy_step = null }: NewEvent,
    write: (line: string) => void,
  ) {
    const sequence = this.lastSequence + 1;
    const event: RunEvent = {
      ...this.numbersOf(sequence),
      event_type,
      payload,
      legacy_step,
      created_at: Date.now() / 1000,
      origin: 'local',
    };
    const line = JSON.stringify(event);
    write(line);
    for (const follow of this.followers) follow(event, line);
    return event;
  }

  private write(lines: string[]): void {
    this.descriptor ??= this.openFile();
    appendLine(this.descriptor, lines.join('\n'));
    for (const line of lines) {
      this.starts.push(this.startOf(this.lastWritten) + Buffer.byteLength(line) + 1);
    }
    this.unwritten = [];
  }

  private writeRest(): void {
    clearTimeout(this.nextTry);
    const wasOpen = this.descriptor !== null;
    try {
      if (this.unwritten.length > 0) this.write(this.unwritten);
    } catch {
      this.nextTry = setTimeout(() => this.writeRest(), TRY_AGAIN_MS).unref();
    }
    if (!wasOpen) this.close();
  }

  /** Returns the events after this sequence number as JSON, ready to be sent. */
  linesAfter(sequence: number, limit = Number.POSITIVE_INFINITY): string[] {
    // There are no gaps, so an event's sequence number is its line number.
    const last = Math.min(sequence + limit, this.lastSequence);
    const lastWritten = Math.min(last, this.lastWritten);
    const written = sequence < lastWritten ? this.readLines(sequence, lastWritten) : [];
    const positionOf = (at: number) => Math.max(0, at - this.lastWritten);
    return [...written, ...this.unwritten.slice(positionOf(sequence), positionOf(last))];
  }

  follow(follower: Follower): () => void {
    this.followers.add(follower);
    return () => this.followers.delete(follower);
  }

  /** Notes in the file's time that the run is still at work, in case the program is killed. */
  touch(): void {
    const now = Date.now() / 1000;
    if (this.descriptor !== null) futimesSync(this.descriptor, now, now);
  }

  /** Writing another event reopens the file. */
  close(): void {
    if (this.descriptor !== null) closeSync(this.descriptor);
    this.descriptor = null;
  }

  /** For a journal that is being deleted. */
  discard(): void {
    clearTimeout(this.nextTry);
    this.unwritten = [];
    this.close();
  }

  private readonly numbersOf = (sequence: number): EventNumbers => ({
    event_id: `${this.run.run_id}:${sequence}`,
    project_id: this.run.project_id,
    run_id: this.run.run_id,
    sequence,
    run_version: sequence,
  });

  private openFile(): number {
    mkdirSync(dirname(this.file), { recursive: true, mode: 0o700 });
    return openLines(this.file);
  }

  private startOf(index: number): number {
    return this.starts[index] ?? 0;
  }

  private readLines(first: number, end: number): string[] {
    const start = this.startOf(first);
    const bytes = Buffer.alloc(this.startOf(end) - start);
    const descriptor = openSync(this.file, 'r');
    try {
      readSync(descriptor, bytes, { position: start });
    } finally {
      closeSync(descriptor);
    }
    return [...splitLines(bytes)];
  }
}
