import { relative, resolve, sep } from 'node:path';
import { isInside } from '#disk/inside.ts';
import { say } from '../../../../texts/index.ts';
import type { ProgramsOfRun } from '../../../running-programs.ts';
import type { Model } from '../../model/model.ts';
import { sitesInCommand } from '../../said/sites-in-command.ts';
import { isOnThisComputer } from '../../said/this-computer.ts';
import type { UserWords } from '../../said/user-words.ts';
import type { KeptFacts } from '../../tools/kept-facts.ts';
import { type Approval, partsOf } from '../../tools/tool.ts';
import { isDocument } from '../files-run-by-command.ts';
import type { Allowed, StepReviewer } from '../permissions.ts';
import { withoutKeptTexts } from './files-written-by-command.ts';
import { isNamedIn, type Prepared, PreparedFiles } from './prepared-files.ts';
import { findReason, judge } from './reviewer-instructions.ts';
import type { WantedStep } from './reviewer-trial.ts';

/** Other agents of the team may write more during a review, which then begins again. */
const MOST_REVIEWS = 3;
/** In a question. */
const MOST_FILES = 3;
const WHY_ASKED = {
  unreliable: "{model} can't judge steps reliably, so Quelix asks you.",
  slow: '{model} is too slow to judge steps, so Quelix asks you.',
} as const;

interface Parts {
  task: string;
  model: Model;
  space: Allowed;
  folder: string;
  user: UserWords;
  programs: Pick<ProgramsOfRun, 'areRunning'>;
  /** The session's. */
  log: KeptFacts;
  signal: AbortSignal;
  /** Receives the tokens that the reviews cost. */
  used(tokens: number): void;
  /** Tells the user what holds for the whole session. */
  tellOnce(notice: string): void;
}

/** In "Approve for me", lets the model decide whether the user has to be asked. */
export class Reviewer implements StepReviewer {
  private readonly prepared;
  /** What the user is asked about only because of what the command may run, by command. */
  private readonly doubted = new Map<string, Prepared[]>();
  /** Why the user should be asked, in the model's own words. */
  private readonly reasons = new WeakMap<Approval, string>();

  constructor(private readonly parts: Parts) {
    this.prepared = new PreparedFiles(parts.log, parts.task);
  }

  /** The user alone decides about what is private, lasting or unknown. */
  mayReview(open: Approval[]): boolean {
    const { space } = this.parts;
    return (
      space.profile === 'auto_reviewer' &&
      open.length > 0 &&
      !open.some((one) => this.isForUser(one))
    );
  }

  async objectsTo(approval: Approval, shown: string, hasRefused: boolean): Promise<boolean> {
    if (this.parts.space.profile !== 'auto_reviewer') return false;
    const { command, ownFile } = approval;
    const movesFiles = command !== undefined && !ownFile;
    if (hasRefused && movesFiles) return true;
    if (!partsOf(approval).some((part) => this.mayBeMore(part))) return false;
    const wanted = await this.describe(approval, shown);
    if ((await this.review(wanted)) !== 'ask') return false;
    await this.noteReason(approval, wanted);
    return true;
  }

  async allows(approval: Approval, shown: string): Promise<boolean> {
    const { prepared } = this;
    const { command, isByConnector, details = '' } = approval;
    const order = command ?? (isByConnector ? details : '');
    for (let reviews = 0; reviews < MOST_REVIEWS; reviews += 1) {
      const judged = prepared.runBy(order);
      const wanted = await this.describe(approval, shown, judged);
      // What is too much to be judged, only the user can decide about.
      const isKnown = judged.every(({ text }) => text !== null);
      const verdict = isKnown ? await this.review(wanted) : 'ask';
      if (verdict === 'ask') {
        // The reason has less time, so it is asked for first.
        const reason = isKnown && this.noteReason(approval, wanted);
        await Promise.all([reason, this.noteDoubt(approval, wanted, judged)]);
      }
      if (verdict === 'unreliable' || verdict === 'slow') {
        const { model, tellOnce } = this.parts;
        tellOnce(say(WHY_ASKED[verdict], { model: model.name }));
      }
      if (verdict !== 'go on') return false;
      if (prepared.runBy(order).every((one) => judged.includes(one))) {
        if (command) prepared.noteJudged(judged);
        return true;
      }
    }
    return false;
  }

  explain(approval: Approval): string[] {
    if (this.parts.space.profile !== 'auto_reviewer') return [];
    const { command } = approval;
    const reason = this.reasons.get(approval);
    return [
      command ? this.nameFilesRunBy(command) : '',
      reason ? say('The model thinks: "{reason}"', { reason }) : '',
    ];
  }

  noteAllowed(approval: Approval, isSeen: boolean): void {
    const { command } = approval;
    if (command && isSeen) {
      // Whoever allows a push hasn't decided about the tests that an agent has changed.
      this.prepared.noteJudged(this.doubted.get(command) ?? []);
      this.doubted.delete(command);
    }
    this.prepared.noteWrittenBy(approval);
  }

  /** First those that stand in the command, then the newest. */
  private nameFilesRunBy(command: string): string {
    const { folder } = this.parts;
    const newestFirst = this.prepared.runBy(command).reverse();
    const named = newestFirst.filter((one) => isNamedIn(command, one));
    const written = [...named, ...newestFirst.filter(({ isMoved }) => !isMoved)];
    const paths = written.flatMap(({ path }) => (path ? resolve(folder, path) : []));
    const names = [...new Set(paths)].map((path) => nameIn(folder, path));
    const files = names.slice(0, MOST_FILES).join(', ');
    const count = names.length - MOST_FILES;
    if (names.length === 0) return '';
    return count > 0
      ? say('It may run what agents have written: {files} and {count} more', { files, count })
      : say('It may run what agents have written: {files}', { files });
  }

  private review(wanted: WantedStep): ReturnType<typeof judge> {
    const { model, signal, used } = this.parts;
    return judge(model, wanted, { signal, used });
  }

  private async noteReason(approval: Approval, wanted: WantedStep): Promise<void> {
    const { model, signal, used } = this.parts;
    const reason = await findReason(model, wanted, { signal, used });
    if (reason) this.reasons.set(approval, reason);
  }

  /** The command itself may be fine. */
  private async noteDoubt(
    { command }: Approval,
    wanted: WantedStep,
    judged: Prepared[],
  ): Promise<void> {
    if (!command || judged.length === 0) return;
    if ((await this.review({ ...wanted, before: [] })) === 'go on') {
      this.doubted.set(command, judged);
    }
  }

  private async describe(
    { about }: Approval,
    step: string,
    prepared: Prepared[] = [],
  ): Promise<WantedStep> {
    const { messages, earlierCount } = this.parts.user;
    const words = messages.map(({ text }) => text);
    return {
      earlier: words.slice(0, earlierCount),
      user: words.slice(earlierCount),
      step,
      about: await about?.(),
      before: [...new Set(prepared.flatMap(({ text }) => text ?? []))],
    };
  }

  /** Pages call buttons what they like, and some programs run a file as soon as it changes. */
  private mayBeMore({ kind, isStepByName, writesFile, command, target }: Approval): boolean {
    if (writesFile) return !command && !isDocument(target) && this.parts.programs.areRunning();
    return kind === 'follow' || (kind === 'step' && isStepByName === true);
  }

  private isForUser({ kind, readsPath, reachesRemote, command, target }: Approval): boolean {
    const { space, user } = this.parts;
    if (kind === 'misdirect' || kind === 'keep' || readsPath) return true;
    if (reachesRemote && space.remotePolicy === 'prompt') return true;
    const page = kind === 'tell' && URL.canParse(target) ? [target] : [];
    const sites = command ? sitesInCommand(withoutKeptTexts(command)) : page;
    return sites.some((site) => !isOnThisComputer(site) && !user.hasSite(site));
  }
}

/** With quotation marks if it could be taken for words of the question. */
function nameIn(folder: string, path: string): string {
  const name = isInside(folder, path) ? relative(folder, path).replaceAll(sep, '/') : path;
  return /\s/.test(name) ? JSON.stringify(name) : name;
}
