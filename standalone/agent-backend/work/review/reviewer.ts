import { basename } from 'node:path';
import type { Model } from '../model/model.ts';
import type { Allowed, StepReviewer } from '../permissions.ts';
import { isDocument, mayRun } from '../tools/may-run.ts';
import { sitesInCommand } from '../tools/sites-in-command.ts';
import { isOnThisComputer } from '../tools/this-computer.ts';
import type { Approval } from '../tools/tool.ts';
import type { UserWords } from '../tools/user-words.ts';
import type { WorkLog } from '../work-log.ts';
import { isRoutine, LONGEST } from './model-review.ts';
import { changesAnyFiles, filesWrittenBy, withoutKeptTexts } from './written-by-commands.ts';

/** Something that agents have written or moved, and that a later command may run. */
interface Prepared {
  /** The id of the task in which they did it. */
  task: string;
  /** The file that they have written. Without it, a command has changed any files, or their names. */
  path?: string;
  /** Null if it was too much to be judged, or its task is deleted. Then only the user can decide. */
  text: string | null;
}

const PREPARED = 'written for commands';
/** Any file that isn't a document. */
const ANY_PROGRAM = 'program';
/** Other agents of the team may write more during a review, which then begins again. */
const MOST_REVIEWS = 3;

type SessionLog = Pick<WorkLog, 'recall' | 'remember'>;

interface Parts {
  task: string;
  model: Model;
  space: Allowed;
  user: UserWords;
  /** The session's, because a later task may run what this one has written. */
  log: SessionLog;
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
        if (judged.length > 0) this.keep(this.prepared.filter((one) => !judged.includes(one)));
        return true;
      }
    }
    return false;
  }

  noteAllowed({ command, writesFile, target, question, details }: Approval, isSeen: boolean) {
    if (command) {
      if (isSeen) this.forgetRunBy(command);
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

  /** Leaves out the texts of documents, and then of what is old, if there is more than anybody can judge. */
  private prepare(one: Omit<Prepared, 'task'>): void {
    const all = [...this.prepared, { task: this.parts.task, ...one }];
    const isProgram = ({ path }: Prepared) => !path || !isDocument(path);
    const byWeight = all.toReversed().sort((a, b) => Number(isProgram(b)) - Number(isProgram(a)));
    let room = LONGEST;
    const kept = new Set(
      byWeight.filter(({ text }) => {
        room -= text?.length ?? 0;
        return room >= 0;
      }),
    );
    this.keep(all.map((each) => (kept.has(each) ? each : { ...each, text: null })));
  }

  /** Returns what the command may run. */
  private preparedFor(command: string): Prepared[] {
    const { prepared } = this;
    if (!mayRun(command, ANY_PROGRAM)) return [];
    const found = new Set(prepared.filter(({ path }) => !path || mayRun(command, path)));
    // A script may name a document, which may name the next one. Each may have been moved, too.
    for (const { text } of found) {
      for (const one of prepared) {
        if (one.path && text?.includes(basename(one.path))) found.add(one);
      }
    }
    return prepared.filter((one) => found.has(one));
  }

  /** The user has decided about what the command runs. */
  private forgetRunBy(command: string): void {
    const { prepared } = this;
    if (!mayRun(command, ANY_PROGRAM)) return;
    const left = prepared.filter(({ path, text }) =>
      path ? !mayRun(command, path) : text !== null,
    );
    if (left.length < prepared.length) this.keep(left);
  }
}

function preparedIn(log: SessionLog): Prepared[] {
  return log.recall(PREPARED) ?? [];
}

/** Call this when a task is deleted. What it has written may still be there, so the user decides about the next command. */
export function forgetPrepared(log: SessionLog, task: string): void {
  const prepared = preparedIn(log);
  const left = prepared.filter((one) => one.task !== task);
  if (left.length < prepared.length) log.remember(PREPARED, [...left, { task: '', text: null }]);
}
