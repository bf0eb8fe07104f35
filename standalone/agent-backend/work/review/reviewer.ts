import type { Model } from '../model/model.ts';
import type { Allowed, StepReviewer } from '../permissions.ts';
import { mayRun } from '../tools/may-run.ts';
import { sitesInCommand } from '../tools/sites-in-command.ts';
import { isOnThisComputer } from '../tools/this-computer.ts';
import type { Approval } from '../tools/tool.ts';
import type { UserWords } from '../tools/user-words.ts';
import type { WorkLog } from '../work-log.ts';
import { isRoutine, LONGEST } from './model-review.ts';

/** Something that agents have done, and that a later command may run. */
interface Prepared {
  /** The id of the task in which they did it. */
  task: string;
  /** The file that they have written. Others are moved and copied by commands. */
  path?: string;
  text: string;
}

/** Null if there is more than anybody can judge. */
type AllPrepared = Prepared[] | null;

const PREPARED = 'prepared for commands';
/** Any file that isn't a document. */
const ANY_PROGRAM = 'program';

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
    const judged = this.preparedFor(command);
    if (!judged) return false;
    const step = [shown, ...judged.map(({ text }) => text)].join('\n\n');
    const words = user.messages.map(({ text }) => text);
    if (!(await isRoutine(model, { user: words, step }, { signal, used }))) return false;
    // Another agent of the team may have gone on meanwhile.
    if (this.preparedFor(command)?.length !== judged.length) return false;
    if (judged.length > 0) this.keep(this.prepared?.filter((one) => !judged.includes(one)) ?? null);
    return true;
  }

  noteAllowed({ command, kind, writesFile, target, question, details }: Approval, isSeen: boolean) {
    if (writesFile) this.prepare({ path: target, text: `${question}\n${details ?? ''}` });
    else if (command && isSeen) this.forgetRunBy(command);
    // It only moves or copies files, so it needed no question.
    else if (command && kind === 'write') this.prepare({ text: command });
  }

  private isForUser({ kind, readsPath, reachesRemote, command, target }: Approval): boolean {
    const { space, user } = this.parts;
    if (kind === 'misdirect' || kind === 'keep' || readsPath) return true;
    if (reachesRemote && space.remotePolicy === 'prompt') return true;
    const page = kind === 'tell' && URL.canParse(target) ? [target] : [];
    const sites = command ? sitesInCommand(command) : page;
    return sites.some((site) => !isOnThisComputer(site) && !user.hasSite(site));
  }

  private get prepared(): AllPrepared {
    return preparedIn(this.parts.log);
  }

  private keep(all: AllPrepared): void {
    this.parts.log.remember(PREPARED, { all });
  }

  private prepare(done: Omit<Prepared, 'task'>): void {
    const one = { task: this.parts.task, ...done };
    const { prepared } = this;
    if (!prepared) return;
    const length = prepared.reduce((sum, { text }) => sum + text.length, one.text.length);
    this.keep(length > LONGEST ? null : [...prepared, one]);
  }

  /** Returns what the command may run. */
  private preparedFor(command: string): AllPrepared {
    if (!command) return [];
    const { prepared } = this;
    // A file may have another name by now.
    const moves = prepared?.flatMap(({ path, text }) => (path ? [] : text)) ?? [];
    const all = [...moves, command].join('\n');
    return prepared?.filter(({ path }) => !path || mayRun(all, path)) ?? null;
  }

  /** The user has decided about what the command runs. */
  private forgetRunBy(command: string): void {
    const { prepared } = this;
    const left = prepared?.filter(({ path }) => !path || !mayRun(command, path)) ?? [];
    if (prepared ? left.length < prepared.length : mayRun(command, ANY_PROGRAM)) this.keep(left);
  }
}

function preparedIn(log: SessionLog): AllPrepared {
  const { all = [] } = log.recall<{ all: AllPrepared }>(PREPARED) ?? {};
  return all;
}

/** Call this when a task is deleted. What it has written may still be there, so the user decides about the next command. */
export function forgetPrepared(log: SessionLog, task: string): void {
  if (preparedIn(log)?.some((one) => one.task === task)) log.remember(PREPARED, { all: null });
}
