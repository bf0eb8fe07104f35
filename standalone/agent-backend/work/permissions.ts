import { randomUUID } from 'node:crypto';
import type { PermissionProfile } from '#api/backend.ts';
import { showDirectionMarks, showOnOneLine } from '#api/hidden-characters.ts';
import { isInside } from '#disk/inside.ts';
import { say } from '../../texts/index.ts';
import type { Asker, Run } from '../runs/run.ts';
import { mayRun } from './tools/may-run.ts';
import type { Approval } from './tools/tool.ts';

const REFUSED =
  "The user refused this. Don't try to reach the same in another way: ask them what they want instead.";

/** The key of all files that the task brings into the folder. */
const NEW_FILES = 'write new files';

/** The user's settings for a Space. */
export interface Allowed {
  /** `workspace_write` lets agents change files, and asks before everything else. */
  profile: PermissionProfile['profile_name'] | 'workspace_write';
  remotePolicy?: string;
}

/** Decides what the agents of a run may do. */
export class Permissions {
  private readonly allowed = new Set<string>();
  /** Those that are allowed for the whole task. */
  private readonly commands: string[] = [];
  private readonly readable: string[] = [];
  /** What the user is being asked, by the question's id. */
  private readonly asked = new Map<string, Approval>();
  /** The answers about others, whom several agents may deal with at the same time. */
  private readonly answers = new Map<string, Promise<boolean>>();
  /** The questions that the answer to another one has settled. */
  private readonly settled = new Set<string>();

  constructor(
    private readonly run: Run,
    private readonly space: Allowed,
  ) {}

  /** Environment variables for the agents' commands. */
  get variables(): Record<string, string> {
    // Git then refuses to use remotes, even if a script tries to.
    return this.space.remotePolicy === 'deny' ? { GIT_ALLOW_PROTOCOL: '' } : {};
  }

  /**
   * Asks the user if necessary. Throws if the action isn't allowed. Returns whether the user has seen this
   * very action, and not only one like it.
   */
  async obtain(approval: Approval, asker: Asker): Promise<boolean> {
    const { profile, remotePolicy } = this.space;
    if (approval.reachesRemote && remotePolicy === 'deny') {
      throw new Error(
        'In this Space nothing may be pushed to or pulled from a remote. The user can change that in the Space settings.',
      );
    }
    if (this.isFree(approval)) return false;
    if (profile === 'read_only' && approval.changesSomething) {
      throw new Error(
        'This Space may only be read. The user can change that below the message box.',
      );
    }
    if (profile === 'auto_reviewer' && approval.isRoutine && approval.routineAfter) {
      return this.obtain(approval.routineAfter, asker);
    }
    if (!approval.isAboutOther) return this.ask(approval, asker);
    const known = this.answers.get(approval.key);
    if (known) return known.then(() => false);
    const answer = this.ask(approval, asker);
    this.answers.set(approval.key, answer);
    return answer;
  }

  /** Call this if the user has approved it for the whole task, or for all tasks. */
  allow(approval: Approval): void {
    const [key] = this.keysOf(approval);
    this.allowed.add(key);
    if (approval.command) this.commands.push(approval.command);
    if (approval.readsPath) this.readable.push(approval.readsPath);
    // Other agents may be waiting for the same answer.
    const decision = { decision: 'approved', scope: 'run' } as const;
    for (const [id, other] of this.asked) {
      if (this.isFree(other) && this.run.answer(id, { decision })) this.settled.add(id);
    }
  }

  private async ask(approval: Approval, asker: Asker): Promise<boolean> {
    const id = `int-${randomUUID()}`;
    this.asked.set(id, approval);
    const question = {
      interaction_type: 'approval',
      ...asker,
      title: showOnOneLine(approval.title),
      question: this.wholeQuestion(approval),
      purpose: approval.purpose && showDirectionMarks(approval.purpose),
      shows_change: approval.showsChange,
      target_resources: [showDirectionMarks(approval.target)],
      allowed_scopes: scopesOf(approval),
    };
    const { decision } = await this.run.ask(question, id).finally(() => this.asked.delete(id));
    if (!decision || !('decision' in decision) || decision.decision !== 'approved') {
      throw new Error(REFUSED);
    }
    const isForAll = decision.scope === 'run' || approval.isAboutOther;
    // What the answer to another question covers must not be allowed beyond that.
    if (isForAll && !this.isFree(approval)) this.allow(approval);
    return !this.settled.has(id);
  }

  /** Whether the user doesn't have to be asked. */
  isFree(approval: Approval): boolean {
    const { profile, remotePolicy } = this.space;
    const { readsPath } = approval;
    if (this.keysOf(approval).some((key) => this.allowed.has(key))) return true;
    if (readsPath && this.readable.some((folder) => isInside(folder, readsPath))) return true;
    if (approval.isAlwaysAsked) return false;
    if (approval.reachesRemote && remotePolicy === 'prompt') return false;
    if (profile === 'full_access') return true;
    if (profile === 'auto_reviewer') {
      const { isRoutine, routineAfter } = approval;
      return isRoutine && (!routineAfter || this.isFree(routineAfter));
    }
    return profile === 'workspace_write' && approval.isRoutine && approval.writesFile === true;
  }

  /** It also says what else a yes for the whole task allows. The details follow a blank line. */
  private wholeQuestion(approval: Approval): string {
    const isForNewFiles = this.keysOf(approval)[0] === NEW_FILES;
    const covers = isForNewFiles
      ? say('A yes for the task covers all files that it creates.')
      : approval.covers;
    const question = [showOnOneLine(approval.question), covers].filter(Boolean).join('\n');
    const { details } = approval;
    return details ? `${question}\n\n${showDirectionMarks(details)}` : question;
  }

  /** Any of them lets the action pass. The first is what the user allows with it. */
  private keysOf({ key, writesFile, ownFile, target }: Approval): [string, ...string[]] {
    // Whoever allows a command has seen what it runs.
    if (writesFile && this.commands.some((command) => mayRun(command, target))) {
      return [`${key}, which is run`];
    }
    if (ownFile === 'new') return [NEW_FILES];
    return ownFile === 'made' ? [key, NEW_FILES] : [key];
  }
}

function scopesOf({ isAboutOther, covers }: Approval): string[] {
  if (isAboutOther) return ['run'];
  return covers ? ['once', 'run'] : ['once'];
}
