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
import { type Prepared, PreparedFiles } from './prepared-files.ts';
import { judge } from './reviewer-instructions.ts';
import type { Verdict } from './reviewer-trial.ts';

/** Other agents of the team may write more during a review, which then begins again. */
const MOST_REVIEWS = 3;

interface Parts {
  task: string;
  model: Model;
  space: Allowed;
  user: UserWords;
  programs: Pick<ProgramsOfRun, 'areRunning'>;
  /** The session's. */
  log: KeptFacts;
  signal: AbortSignal;
  /** Receives the tokens that the reviews cost. */
  used(tokens: number): void;
}

/** In "Approve for me", lets the model decide whether the user has to be asked. */
export class Reviewer implements StepReviewer {
  private readonly prepared;
  /** What the user is asked about only because of what the command may run, by command. */
  private readonly doubted = new Map<string, Prepared[]>();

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
    const isDoubtful = partsOf(approval).some((part) => this.mayBeMore(part));
    return isDoubtful && (await this.review(approval, shown)) === 'ask';
  }

  async allows(approval: Approval, shown: string): Promise<boolean> {
    const { prepared } = this;
    const { command, isByConnector, details = '' } = approval;
    const order = command ?? (isByConnector ? details : '');
    for (let reviews = 0; reviews < MOST_REVIEWS; reviews += 1) {
      const judged = prepared.runBy(order);
      const verdict = await this.review(approval, shown, judged);
      if (verdict !== 'go on') {
        const mayBeDoubted = command && verdict === 'ask' && judged.length > 0;
        if (mayBeDoubted && (await this.review(approval, shown)) === 'go on') {
          this.doubted.set(command, judged);
        }
        return false;
      }
      if (prepared.runBy(order).every((one) => judged.includes(one))) {
        if (command) prepared.noteJudged(judged);
        return true;
      }
    }
    return false;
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

  private async review(
    { about }: Approval,
    step: string,
    prepared: Prepared[] = [],
  ): Promise<Verdict | null> {
    const { model, user, signal, used } = this.parts;
    const before = prepared.flatMap(({ text }) => text ?? []);
    if (before.length < prepared.length) return 'ask';
    const words = user.messages.map(({ text }) => text);
    const wanted = { user: words, step, about: await about?.(), before: [...new Set(before)] };
    return judge(model, wanted, { signal, used });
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
