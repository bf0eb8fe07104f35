import { basename } from 'node:path';
import type { KeptFacts } from '../../tools/kept-facts.ts';
import { type Approval, partsOf } from '../../tools/tool.ts';
import { INDIRECT, isData, isDocument, mayBeRunBy } from '../files-run-by-command.ts';
import { changesAnyFiles, filesWrittenBy } from './files-written-by-command.ts';

/** Something that agents have written or moved, and that a later command may run. */
export interface Prepared {
  /** The id of the task in which they did it. */
  task: string;
  /** The file that they have written. Without it, a command has changed any files, or their names. */
  path?: string;
  /** Null if it was too much to be judged, or its task is deleted. Then only the user can decide. */
  text: string | null;
  /** Whether a command has brought it from elsewhere. */
  isMoved?: boolean;
  /** Whether it is a document that wasn't there before. Only who names it can run it. */
  isNewDocument?: boolean;
  /** Whether it has been judged. It then only matters to those who name the file. */
  isJudged?: boolean;
}

const PREPARED = 'written for commands';
/** Any file that isn't a document. */
const ANY_PROGRAM = 'program';
/** In characters. Nobody wants to wait for more, or to rely on what a model makes of it. */
export const LONGEST = 30_000;

/** What the agents of a session have written, as far as commands may run it. */
export class PreparedFiles {
  constructor(
    /** The session's, because a later task may run what this one has written. */
    private readonly log: KeptFacts,
    private readonly task: string,
  ) {}

  private get all(): Prepared[] {
    return preparedIn(this.log);
  }

  /** Call this when an action begins. */
  noteWrittenBy(approval: Approval): void {
    const { command, writesFile, target, question, details, ownFile } = approval;
    if (!command) {
      const isNewDocument = ownFile !== undefined && isDocument(target);
      const text = `${question}\n${details ?? ''}`;
      if (writesFile) this.add({ path: target, text, isNewDocument });
    } else if (changesAnyFiles(command)) {
      const places = partsOf(approval).filter((part) => part.writesFile);
      if (places.length === 0) this.add({ text: command, isMoved: true });
      for (const { target: path } of places) this.add({ path, text: command, isMoved: true });
    } else {
      for (const path of filesWrittenBy(command)) {
        this.add({ path, text: command, isNewDocument: isDocument(path) });
      }
    }
  }

  /** Returns what the command may run. */
  runBy(command: string): Prepared[] {
    const { all } = this;
    const mayBeRun = mayBeRunBy(command);
    if (!mayBeRun(ANY_PROGRAM)) {
      // The shell may find a program that agents have written before the one that is meant.
      return all.filter(({ path }) => path && !isData(path) && mayBeRun(path));
    }
    const found = new Set(
      all.filter((one) => {
        if (one.isJudged) return isNamedIn(command, one);
        return !one.isNewDocument || mayBeRun(one.path ?? ANY_PROGRAM);
      }),
    );
    // A script may name a document, which may name the next one. Each may have been moved, too.
    for (const earlier of found) {
      for (const one of all) if (leadsTo(earlier, one)) found.add(one);
    }
    return all.filter((one) => found.has(one));
  }

  /** Keeps what a later command may need to be understood. */
  noteJudged(judged: Prepared[]): void {
    if (judged.length === 0) return;
    const left = this.all.flatMap((one) => {
      if (!judged.includes(one)) return one;
      return one.text !== null && one.path ? { ...one, isJudged: true } : [];
    });
    this.keep(left);
  }

  private add(one: Omit<Prepared, 'task'>): void {
    this.keep([...this.all, { task: this.task, ...one }]);
  }

  /** If there is more than anybody can judge, leaves out what is judged, then the texts of documents, then old ones. */
  private keep(all: Prepared[]): void {
    const weightOf = ({ isJudged, isNewDocument }: Prepared) => {
      if (isJudged) return 0;
      return isNewDocument ? 1 : 2;
    };
    const byWeight = all.toReversed().sort((a, b) => weightOf(b) - weightOf(a));
    let room = LONGEST;
    const kept = new Set(
      byWeight.filter(({ text, isJudged }) => {
        room -= text?.length ?? 0;
        // What is new must have room beside it.
        return room >= (isJudged ? LONGEST / 2 : 0);
      }),
    );
    const left = all.filter((each) => kept.has(each) || !each.isJudged);
    this.log.remember(
      PREPARED,
      left.map((each) => (kept.has(each) ? each : { ...each, text: null })),
    );
  }
}

export function isNamedIn(text: string, { path }: Prepared): boolean {
  return path !== undefined && text.includes(basename(path));
}

function leadsTo({ text, path, isMoved }: Prepared, other: Prepared): boolean {
  if (!text || path === other.path) return false;
  // As in "cp draft* script".
  return isNamedIn(text, other) || (isMoved === true && !other.isJudged && INDIRECT.test(text));
}

function preparedIn(log: KeptFacts): Prepared[] {
  return log.recall(PREPARED) ?? [];
}

/** Call this when a task is deleted. What it has written may still be there, so the user decides about the next command. */
export function forgetPrepared(log: KeptFacts, task: string): void {
  const prepared = preparedIn(log);
  const left = prepared.filter((one) => one.task !== task);
  if (left.length < prepared.length) log.remember(PREPARED, [...left, { task: '', text: null }]);
}
