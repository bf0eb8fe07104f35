import { isDeepStrictEqual } from 'node:util';
import type { ModelMessage } from 'ai';
import { countTokens } from '../memory/notes.ts';
import type { Entry } from './conversation-entry.ts';
import { Circles } from './going-in-circles.ts';
import { type Reader, textOf, toMessages } from './messages-to-model.ts';
import type { ToolCall } from './model/model.ts';
import { Album } from './tools/pictures.ts';

const MOST_CHANGES = 200;
const LEFT_OUT = "(Left out, because the model's service refuses it.)";

/** Everything that an agent still knows. */
export class Conversation {
  entries: Entry[] = [];
  /** The length for the model, including an estimate of what its service hasn't counted yet. */
  tokens = 0;
  /** The id of the latest task. */
  task: string | undefined;
  /** The number of results since the latest task began. */
  resultCount = 0;
  /** How many answers the model has given. */
  answers = 0;
  /** How often a summary has taken the place of what the agent knew. */
  summaries = 0;
  /** A summary changes nothing about them. */
  readonly circles = new Circles();
  private readonly album = new Album();

  constructor(private readonly write: (entries: Entry[]) => void) {}

  /** If the program ends in the meantime, either all entries have been added or none. */
  add(...entries: Entry[]): void {
    this.write(entries);
    this.take(entries);
  }

  /** Adds entries that are already on the disk. */
  take(entries: Entry[]): void {
    for (const entry of entries) {
      if ('summary' in entry) {
        this.replaceBy(entry);
        continue;
      }
      this.entries.push(entry);
      if ('said' in entry) this.answers += 1;
      if ('result' in entry) {
        this.resultCount += 1;
        this.circles.add(entry);
      }
      if ('told' in entry && entry.task) {
        this.task = entry.task;
        this.resultCount = 0;
        this.circles.forget();
      }
      const counted = 'said' in entry && entry.tokens;
      this.tokens = counted || this.tokens + lengthOf([entry]);
    }
  }

  private replaceBy({ summary, kept = 0 }: Extract<Entry, { summary: string }>): void {
    const end = this.entries.length - kept;
    const older = this.entries.slice(0, end);
    // The current task stays word for word.
    const task = older.filter((entry) => 'told' in entry && entry.task === this.task);
    const changes = new Map(
      older.flatMap((entry) => ('changed' in entry ? [[entry.changed, entry]] : [])),
    );
    const latest = [...changes.values()].slice(-MOST_CHANGES);
    this.entries = [...task, ...latest, { summary }, ...this.entries.slice(end)];
    this.tokens = lengthOf(this.entries);
    this.summaries += 1;
  }

  get isEmpty(): boolean {
    return this.entries.length === 0;
  }

  /** Returns the agent's final answer, or null if it is still working. */
  lastAnswer(): string | null {
    const last = this.entries.at(-1);
    if (!last || !('said' in last) || last.calls.length > 0) return null;
    return textOf(last.said);
  }

  /** Whether the model has said anything about the latest task. */
  get isAnswered(): boolean {
    return this.entries
      .slice(Math.max(0, this.taskStart))
      .some((entry) => 'said' in entry || 'summary' in entry);
  }

  /**
   * Returns the calls in the last answer that have no result yet, and whether each had begun. Those
   * of an earlier task stay as they are.
   */
  openCalls(): { call: ToolCall; hasBegun: boolean }[] {
    const at = this.entries.findLastIndex((entry) => 'said' in entry || 'told' in entry);
    const answer = this.entries[at];
    if (!answer || !('said' in answer)) return [];
    const since = this.entries.slice(at);
    return answer.calls
      .filter(({ id }) => !since.some((entry) => 'result' in entry && entry.call.id === id))
      .map((call) => ({
        call,
        hasBegun: since.some((entry) => 'begun' in entry && entry.begun === call.id),
      }));
  }

  /** Returns the results of the calls in the last answer. */
  lastResults(): string[] {
    const at = this.entries.findLastIndex((entry) => 'said' in entry);
    return this.entries.slice(at).flatMap((entry) => ('result' in entry ? [entry.result] : []));
  }

  /**
   * Returns the results that the model had seen when it gave its latest answer. `isTaskAlone` leaves out those of
   * earlier tasks.
   */
  resultsSeen(isTaskAlone = false): Extract<Entry, { result: string }>[] {
    const start = isTaskAlone ? Math.max(0, this.taskStart) : 0;
    const answer = this.entries.findLastIndex((entry) => 'said' in entry);
    return this.entries.slice(start, answer).flatMap((entry) => ('result' in entry ? entry : []));
  }

  /** `isTaskAlone` leaves out the earlier tasks. */
  messages(reader: Reader, isTaskAlone = false): Promise<ModelMessage[]> {
    const entries = isTaskAlone ? this.entries.slice(this.taskStart) : this.entries;
    return toMessages(entries, this.album, reader);
  }

  /** Whether the latest task has had a result of this very call. */
  hasResultOf({ name, input }: ToolCall): boolean {
    return this.entries
      .slice(Math.max(0, this.taskStart))
      .some(
        (entry) =>
          'result' in entry &&
          entry.call.name === name &&
          isDeepStrictEqual(entry.call.input, input),
      );
  }

  get hasEarlierTasks(): boolean {
    return this.taskStart > 0;
  }

  /** Call this if the model's service refuses what was said in them. */
  forgetEarlierTasks(): void {
    this.add({ summary: LEFT_OUT, kept: this.entries.length - this.taskStart });
  }

  /** Where the latest task begins. */
  get taskStart(): number {
    return this.entries.findLastIndex((entry) => 'told' in entry && entry.task);
  }
}

/** In tokens, estimated. */
export function lengthOf(entries: Entry[]): number {
  return entries.reduce((sum, entry) => {
    if ('said' in entry) return sum + countTokens(JSON.stringify(entry.said.content));
    if ('result' in entry) return sum + countTokens(entry.result);
    if ('told' in entry) return sum + countTokens(entry.told);
    return 'summary' in entry ? sum + countTokens(entry.summary) : sum;
  }, 0);
}
