import { closeSync, mkdirSync, rmSync } from 'node:fs';
import { dirname } from 'node:path';
import { appendLine, openLines, readWholeLines, replaceLines } from '#disk/append-line.ts';
import { keepDamagedCopy } from '#disk/damaged-copy.ts';
import { Conversation } from './conversation.ts';
import type { Entry } from './conversation-entry.ts';
import type { KeptFacts } from './tools/kept-facts.ts';

type Line = { agent: string; entries: Entry[] } | { fact: string; value: unknown };

/**
 * What agents need to continue after an interruption at any moment: what they said and did, and
 * facts such as the plan.
 */
export class WorkLog implements KeptFacts {
  private readonly conversations = new Map<string, Conversation>();
  private readonly facts = new Map<string, unknown>();
  private descriptor: number;
  private isClosed = false;
  private isDamaged = false;

  constructor(private readonly file: string) {
    mkdirSync(dirname(file), { recursive: true, mode: 0o700 });
    for (const text of readWholeLines(file)) {
      const line = readLine(text);
      if (line && 'fact' in line) this.facts.set(line.fact, line.value);
      else if (line) this.of(line.agent).take(line.entries);
      else this.isDamaged = true;
    }
    this.descriptor = openLines(file);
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

  /** Deletes from the disk what summaries have replaced. */
  compact(): void {
    const facts = [...this.facts].map(([fact, value]): Line => ({ fact, value }));
    const said = [...this.conversations].map(([agent, { entries }]): Line => ({ agent, entries }));
    try {
      const lines = [...facts, ...said].map((line) => JSON.stringify(line));
      if (this.isDamaged) keepDamagedCopy(this.file);
      this.isDamaged = false;
      this.descriptor = replaceLines(this.file, lines, this.descriptor);
    } catch {
      // On a full disk, the longer file stays.
    }
  }

  close(): void {
    this.isClosed = true;
    closeSync(this.descriptor);
  }

  /** Call this when the run has ended. The log isn't needed any more. */
  remove(): void {
    this.close();
    rmSync(this.file, { force: true });
  }

  /** The line is on disk when this returns. */
  private write(line: Line): void {
    // A call that was stopped may end later than its run.
    if (this.isClosed) return;
    appendLine(this.descriptor, JSON.stringify(line));
  }
}

/** A power cut can damage lines. Without this, one of them would end the session. */
function readLine(text: string): Line | null {
  try {
    return JSON.parse(text);
  } catch {
    return null;
  }
}
