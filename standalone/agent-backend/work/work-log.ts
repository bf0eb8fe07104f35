import { closeSync, existsSync, mkdirSync, rmSync } from 'node:fs';
import { dirname } from 'node:path';
import { appendLine, openLines, readWholeLines, replaceLines } from '#disk/append-line.ts';
import { keepDamagedCopy } from '#disk/damaged-copy.ts';
import { Conversation } from './conversation.ts';
import type { Entry } from './conversation-entry.ts';
import type { KeptFacts } from './tools/kept-facts.ts';

type Line = { agent: string; entries: Entry[] } | { fact: string; value: unknown };

/** Some facts are long, and written anew with each file that agents write. */
const MOST_FACTS = 5_000_000;
/** How the line of a fact begins. */
const FACT = '{"fact":';

/**
 * What agents need to continue after an interruption at any moment: what they said and did, and
 * facts such as the plan.
 */
export class WorkLog implements KeptFacts {
  private readonly conversations = new Map<string, Conversation>();
  private readonly facts = new Map<string, unknown>();
  private descriptor: number;
  /** The length of the facts on the disk that later ones may have replaced. */
  private factsLength = 0;
  private isClosed = false;
  private isDamaged = false;

  constructor(private readonly file: string) {
    mkdirSync(dirname(file), { recursive: true, mode: 0o700 });
    for (const text of readWholeLines(file)) {
      const line = readLine(text);
      if (text.startsWith(FACT)) this.factsLength += text.length;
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
    if (this.factsLength > MOST_FACTS) this.dropOldFacts();
    return value;
  }

  /** Deletes from the disk what later facts and summaries have replaced. */
  compact(): void {
    this.keep(() =>
      [...this.conversations].map(([agent, { entries }]) => JSON.stringify({ agent, entries })),
    );
  }

  /** During a task, what agents said stays complete: who resumes it counts the results. */
  private dropOldFacts(): void {
    // Its session may have been deleted, and must not come back.
    if (this.isClosed || !existsSync(this.file)) return;
    this.keep(() => {
      const said: string[] = [];
      for (const line of readWholeLines(this.file)) if (!line.startsWith(FACT)) said.push(line);
      return said;
    });
  }

  /** Replaces the file by the latest facts and these lines. */
  private keep(findSaid: () => string[]): void {
    this.factsLength = 0;
    try {
      const facts = [...this.facts].map(([fact, value]) => JSON.stringify({ fact, value }));
      const lines = [...facts, ...findSaid()];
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
    const text = JSON.stringify(line);
    appendLine(this.descriptor, text);
    if ('fact' in line) this.factsLength += text.length;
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
