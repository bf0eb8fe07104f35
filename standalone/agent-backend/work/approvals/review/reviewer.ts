import type { Model } from '../../model/model.ts';
import { sitesInCommand } from '../../said/sites-in-command.ts';
import { isOnThisComputer } from '../../said/this-computer.ts';
import type { UserWords } from '../../said/user-words.ts';
import type { KeptFacts } from '../../tools/kept-facts.ts';
import type { Approval } from '../../tools/tool.ts';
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

  async allows({ command = '' }: Approval, shown: string): Promise<boolean> {
    const { prepared } = this;
    for (let reviews = 0; reviews < MOST_REVIEWS; reviews += 1) {
      const judged = prepared.runBy(command);
      const verdict = await this.review(shown, judged);
      if (verdict !== 'go on') {
        const isDoubted = verdict === 'ask' && judged.length > 0;
        if (isDoubted && (await this.review(shown)) === 'go on') this.doubted.set(command, judged);
        return false;
      }
      if (prepared.runBy(command).every((one) => judged.includes(one))) {
        prepared.noteJudged(judged);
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

  private async review(step: string, prepared: Prepared[] = []): Promise<Verdict | null> {
    const { model, user, signal, used } = this.parts;
    const before = prepared.flatMap(({ text }) => text ?? []);
    if (before.length < prepared.length) return 'ask';
    const words = user.messages.map(({ text }) => text);
    return judge(model, { user: words, step, before: [...new Set(before)] }, { signal, used });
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
