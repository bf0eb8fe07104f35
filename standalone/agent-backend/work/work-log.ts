import { closeSync, mkdirSync, openSync, rmSync } from 'node:fs';
import { readFile } from 'node:fs/promises';
import { dirname } from 'node:path';
import type { AssistantModelMessage, ModelMessage, ToolResultPart, UserModelMessage } from 'ai';
import mime from 'mime';
import { appendLine, readWholeLines } from '#disk/append-line.ts';
import type { ToolCall } from './model/model.ts';

const CHARACTERS_PER_TOKEN = 4;
const SHORT_RESULT = 1000;

/** The result of a call that only repeats what is known. */
export const IN_CIRCLES =
  'Error: You did the same again and again, with the same result. If you wait for something, run `sleep 30` and then look again. Otherwise do something else, or answer.';

/** Something that an agent was told, said or did. Pictures are paths of files. */
export type Entry =
  | { told: string; pictures?: string[] }
  | { said: AssistantModelMessage; calls: ToolCall[] }
  /** The id of a call that may have taken effect from here on. */
  | { begun: string }
  | { result: string; call: ToolCall; picture?: string }
  /** Replaces everything before it. */
  | { summary: string };

type Line = { agent: string; entries: Entry[] } | { fact: string; value: unknown };

/**
 * What a run needs to continue after an interruption at any moment: what its agents said and did,
 * and facts such as the plan.
 */
export class WorkLog {
  private readonly conversations = new Map<string, Conversation>();
  private readonly facts = new Map<string, unknown>();
  private readonly descriptor: number;

  constructor(private readonly file: string) {
    mkdirSync(dirname(file), { recursive: true, mode: 0o700 });
    for (const text of readWholeLines(file)) {
      const line = JSON.parse(text) as Line;
      if ('fact' in line) this.facts.set(line.fact, line.value);
      else this.of(line.agent).entries.push(...line.entries);
    }
    this.descriptor = openSync(file, 'a', 0o600);
  }

  of(agent: string): Conversation {
    let conversation = this.conversations.get(agent);
    if (!conversation) {
      conversation = new Conversation((entries) => this.write({ agent, entries }));
      this.conversations.set(agent, conversation);
    }
    return conversation;
  }

  recall<Value>(fact: string): Value | undefined {
    return this.facts.get(fact) as Value | undefined;
  }

  remember<Value>(fact: string, value: Value): Value {
    this.write({ fact, value });
    this.facts.set(fact, value);
    return value;
  }

  close(): void {
    closeSync(this.descriptor);
  }

  /** Call this when the run has ended. The log isn't needed any more. */
  remove(): void {
    this.close();
    rmSync(this.file, { force: true });
  }

  /** The line is on disk when this returns. */
  private write(line: Line): void {
    appendLine(this.descriptor, JSON.stringify(line));
  }
}

export class Conversation {
  readonly entries: Entry[] = [];

  constructor(private readonly write: (entries: Entry[]) => void) {}

  /** If the program ends in the meantime, either all entries have been added or none. */
  add(...entries: Entry[]): void {
    this.write(entries);
    this.entries.push(...entries);
  }

  get isEmpty(): boolean {
    return this.entries.length === 0;
  }

  get resultCount(): number {
    return this.entries.filter((entry) => 'result' in entry).length;
  }

  get hasPictures(): boolean {
    return this.current().some(
      (entry) =>
        ('told' in entry && entry.pictures?.length) || ('result' in entry && entry.picture),
    );
  }

  get hasResults(): boolean {
    return this.current().some((entry) => 'result' in entry);
  }

  /** An estimate. */
  get tokens(): number {
    return JSON.stringify(this.current()).length / CHARACTERS_PER_TOKEN;
  }

  /** Returns the agent's final answer, or null if it is still working. */
  lastAnswer(): string | null {
    const last = this.entries.at(-1);
    if (!last || !('said' in last) || last.calls.length > 0) return null;
    const { content } = last.said;
    if (typeof content === 'string') return content;
    return content.map((part) => (part.type === 'text' ? part.text : '')).join('');
  }

  /** Counts how often the agent has just made this call, and only this one, with the same result. */
  repetitionsOf({ name, input }: ToolCall): number {
    const same = JSON.stringify([name, input]);
    let seen: string | undefined;
    let count = 0;
    for (const entry of this.entries.toReversed()) {
      if ('told' in entry) break;
      if (!('result' in entry)) continue;
      const { call, result, picture } = entry;
      if (JSON.stringify([call.name, call.input]) !== same) break;
      count += 1;
      if (result === IN_CIRCLES) continue;
      seen ??= `${picture} ${result}`;
      if (seen !== `${picture} ${result}`) return count - 1;
    }
    return count;
  }

  /** Returns the calls in the last answer that have no result yet, and whether each had begun. */
  openCalls(): { call: ToolCall; hasBegun: boolean }[] {
    const at = this.entries.findLastIndex((entry) => 'said' in entry);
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

  private current(): Entry[] {
    const start = this.entries.findLastIndex((entry) => 'summary' in entry);
    return this.entries.slice(Math.max(0, start));
  }

  /** Returns the messages for a model. `isShort` leaves out pictures and most of each result. */
  async messages({ isShort = false, hasPictures = true } = {}): Promise<ModelMessage[]> {
    const messages: ModelMessage[] = [];
    const canSee = hasPictures && !isShort;
    let pictures: string[] = [];
    // Within a tool's result, pictures would be sent as text. So they follow once all results are
    // complete.
    const showPictures = async () => {
      if (pictures.length > 0) messages.push(await userMessage('', pictures, canSee));
      pictures = [];
    };
    for (const entry of this.current()) {
      if ('begun' in entry) continue;
      if ('result' in entry) {
        const result = isShort ? entry.result.slice(0, SHORT_RESULT) : entry.result;
        messages.push({ role: 'tool', content: [resultPart(entry.call, result)] });
        if (entry.picture) pictures.push(entry.picture);
        continue;
      }
      await showPictures();
      if ('said' in entry) messages.push(entry.said);
      else if ('summary' in entry) messages.push({ role: 'user', content: entry.summary });
      else messages.push(await userMessage(entry.told, entry.pictures, canSee));
    }
    await showPictures();
    return messages;
  }
}

function resultPart(call: ToolCall, value: string): ToolResultPart {
  return {
    type: 'tool-result',
    toolCallId: call.id,
    toolName: call.name,
    output: { type: 'text', value },
  };
}

async function userMessage(
  text: string,
  pictures: string[] = [],
  canSee = true,
): Promise<UserModelMessage> {
  const parts = await Promise.all(
    pictures.map(async (path) => {
      const data = canSee ? await readFile(path).catch(() => null) : null;
      if (!data) return { type: 'text' as const, text: `(${path} can't be seen)` };
      const mediaType = mime.getType(path) ?? 'image/png';
      return { type: 'file' as const, mediaType, data };
    }),
  );
  if (parts.length === 0) return { role: 'user', content: text };
  return { role: 'user', content: text ? [{ type: 'text', text }, ...parts] : parts };
}
