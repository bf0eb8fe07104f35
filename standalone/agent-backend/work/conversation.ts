import { isDeepStrictEqual } from 'node:util';
import type { ModelMessage } from 'ai';
import { countTokens } from '../memory/notes.ts';
import type { Entry } from './entry.ts';
import { Circles } from './going-in-circles.ts';
import { type Reader, textOf, toMessages } from './messages-to-model.ts';
import type { ContextWindow } from './model/context-window.ts';
import type { ToolCall } from './model/model.ts';
import { Album } from './tools/pictures.ts';

/** In tokens. Longer conversations also cost more with each question. */
const LONG_CONVERSATION = 100_000;
const WORTH_A_SUMMARY = 20_000;
/** Of the model's context window. The rest is for its thoughts and its answer. */
const SHARES = { long: 0.75, worthSummary: 0.1, kept: 0.25 };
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

  /** Whether it should be summed up. A service whose context window isn't known refuses what is too long. */
  isLong(contextWindow: ContextWindow): boolean {
    const size = contextWindow ?? Number.POSITIVE_INFINITY;
    // The service also counts the tools, which a summary doesn't make shorter.
    return (
      this.tokens > Math.min(LONG_CONVERSATION, size * SHARES.long) &&
      lengthOf(this.entries) > Math.min(WORTH_A_SUMMARY, size * SHARES.worthSummary)
    );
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

  private get taskStart(): number {
    return this.entries.findLastIndex((entry) => 'told' in entry && entry.task);
  }

  /**
   * Returns the older half, or more if a single step is longer or the context window is small. Null if
   * there is nothing to sum up.
   */
  olderHalf(contextWindow: ContextWindow): Entry[] | null {
    const first = this.entries.findIndex((entry) => 'said' in entry);
    if (first < 0) return null;
    const whole = lengthOf(this.entries);
    const mostKept = (contextWindow ?? Number.POSITIVE_INFINITY) * SHARES.kept;
    let end: number | undefined;
    let kept = whole;
    let length = 0;
    for (const [at, entry] of this.entries.entries()) {
      // Calls stay together with their results.
      const isEnd = at > first && ('said' in entry || 'told' in entry);
      if (isEnd && (end === undefined || length <= whole / 2 || kept > mostKept)) {
        end = at;
        kept = whole - length;
      }
      length += lengthOf([entry]);
    }
    return this.entries.slice(0, kept > mostKept ? undefined : end);
  }

  /** Returns the same, and all earlier tasks with it. */
  olderHalfAndTasks(contextWindow: ContextWindow): Entry[] | null {
    const half = this.olderHalf(contextWindow);
    return half && this.entries.slice(0, Math.max(half.length, this.taskStart));
  }
}

/** In tokens, estimated. */
function lengthOf(entries: Entry[]): number {
  return entries.reduce((sum, entry) => {
    if ('said' in entry) return sum + countTokens(JSON.stringify(entry.said.content));
    if ('result' in entry) return sum + countTokens(entry.result);
    if ('told' in entry) return sum + countTokens(entry.told);
    return 'summary' in entry ? sum + countTokens(entry.summary) : sum;
  }, 0);
}
