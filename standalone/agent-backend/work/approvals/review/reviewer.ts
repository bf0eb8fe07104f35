import { basename } from 'node:path';
import type { Model } from '../../model/model.ts';
import { sitesInCommand } from '../../said/sites-in-command.ts';
import { isOnThisComputer } from '../../said/this-computer.ts';
import type { UserWords } from '../../said/user-words.ts';
import type { KeptFacts } from '../../tools/kept-facts.ts';
import type { Approval } from '../../tools/tool.ts';
import { isDocument, mayRun } from '../files-run-by-command.ts';
import type { Allowed, StepReviewer } from '../permissions.ts';
import { changesAnyFiles, filesWrittenBy, withoutKeptTexts } from './files-written-by-command.ts';
import { isRoutine, LONGEST } from './reviewer-instructions.ts';

/** Something that agents have written or moved, and that a later command may run. */
interface Prepared {
  /** The id of the task in which they did it. */
  task: string;
  /** The file that they have written. Without it, a command has changed any files, or their names. */
  path?: string;
  /** Null if it was too much to be judged, or its task is deleted. Then only the user can decide. */
  text: string | null;
  /** Whether it has been judged. It then only matters to commands that name the file. */
  isJudged?: boolean;
}

const PREPARED = 'written for commands';
/** Any file that isn't a document. */
const ANY_PROGRAM = 'program';
/** Other agents of the team may write more during a review, which then begins again. */
const MOST_REVIEWS = 3;

interface Parts {
  task: string;
  model: Model;
  space: Allowed;
  user: UserWords;
  /** The session's, because a later task may run what this one has written. */
  log: KeptFacts;
  signal: AbortSignal;
  /** Receives the tokens that the reviews cost. */
  used(tokens: number): void;
}

/** In "Approve for me", lets the model decide whether the user has to be asked. */
export class Reviewer implements StepReviewer {
  constructor(private readonly parts: Parts) {}

  /** The user alone decides about what is private, lasting or unknown. */
  mayReview(open: Approval[]): boolean {
    const { space } = this.parts;
    return (
      space.profile === 'auto_reviewer' &&
      open.length > 0 &&
      !open.some((one) => this.isForUser(one))
    );
  }

  async allows({ command = '' }: Approval, shown: string): Promise<boolean> {
    const { model, user, signal, used } = this.parts;
    for (let reviews = 0; reviews < MOST_REVIEWS; reviews += 1) {
      const judged = this.preparedFor(command);
      const before = judged.flatMap(({ text }) => text ?? []);
      if (before.length < judged.length) return false;
      const words = user.messages.map(({ text }) => text);
      const step = { user: words, step: shown, before: [...new Set(before)] };
      if (!(await isRoutine(model, step, { signal, used }))) return false;
      if (this.preparedFor(command).every((one) => judged.includes(one))) {
        this.noteJudged(command, judged);
        return true;
      }
    }
    return false;
  }

  noteAllowed({ command, writesFile, target, question, details }: Approval, isSeen: boolean) {
    if (command) {
      if (isSeen) this.noteRunBy(command);
      if (changesAnyFiles(command)) this.prepare({ text: command });
      else for (const path of filesWrittenBy(command)) this.prepare({ path, text: command });
    } else if (writesFile) this.prepare({ path: target, text: `${question}\n${details ?? ''}` });
  }

  private isForUser({ kind, readsPath, reachesRemote, command, target }: Approval): boolean {
    const { space, user } = this.parts;
    if (kind === 'misdirect' || kind === 'keep' || readsPath) return true;
    if (reachesRemote && space.remotePolicy === 'prompt') return true;
    const page = kind === 'tell' && URL.canParse(target) ? [target] : [];
    const sites = command ? sitesInCommand(withoutKeptTexts(command)) : page;
    return sites.some((site) => !isOnThisComputer(site) && !user.hasSite(site));
  }

  private get prepared(): Prepared[] {
    return preparedIn(this.parts.log);
  }

  private keep(all: Prepared[]): void {
    this.parts.log.remember(PREPARED, all);
  }

  /** Keeps only what a later command may need to be understood. */
  private noteJudged(command: string, judged: Prepared[]): void {
    if (judged.length === 0) return;
    const left = this.prepared.flatMap((one) => {
      if (!judged.includes(one)) return one;
      return one.text !== null && isNamedIn(command, one) ? { ...one, isJudged: true } : [];
    });
    this.keep(left);
  }

  /** If there is more than anybody can judge, leaves out what is judged, then the texts of documents, then old ones. */
  private prepare(one: Omit<Prepared, 'task'>): void {
    const all = [...this.prepared, { task: this.parts.task, ...one }];
    const weightOf = ({ path, isJudged }: Prepared) => {
      if (isJudged) return 0;
      return path && isDocument(path) ? 1 : 2;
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
    this.keep(left.map((each) => (kept.has(each) ? each : { ...each, text: null })));
  }

  /** Returns what the command may run. */
  private preparedFor(command: string): Prepared[] {
    const { prepared } = this;
    if (!mayRun(command, ANY_PROGRAM)) return [];
    const found = new Set(
      prepared.filter((one) => {
        if (one.isJudged) return isNamedIn(command, one);
        return !one.path || mayRun(command, one.path);
      }),
    );
    // A script may name a document, which may name the next one. Each may have been moved, too.
    for (const { text } of found) {
      for (const one of prepared) {
        if (text && isNamedIn(text, one)) found.add(one);
      }
    }
    return prepared.filter((one) => found.has(one));
  }

  /** The user has decided about what the command runs. */
  private noteRunBy(command: string): void {
    const { prepared } = this;
    if (!mayRun(command, ANY_PROGRAM)) return;
    const run = prepared.filter(({ path, text, isJudged }) => {
      if (isJudged) return false;
      return path ? mayRun(command, path) : text === null;
    });
    this.noteJudged(command, run);
  }
}

function isNamedIn(text: string, { path }: Prepared): boolean {
  return path !== undefined && text.includes(basename(path));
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
