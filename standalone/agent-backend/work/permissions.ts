import type { PermissionProfile } from '#api/backend.ts';
import type { Run } from '../runs/run.ts';
import type { Approval } from './tools/tool.ts';

const REFUSED =
  "The user refused this. Don't try to reach the same in another way: go on without it, or say what is missing.";

/** The user's settings for a Space. */
export interface Allowed {
  /** `workspace_write` lets agents change files, and asks before everything else. */
  profile: PermissionProfile['profile_name'] | 'workspace_write';
  remotePolicy?: string;
}

/** Decides what the agents of a run may do. */
export class Permissions {
  private readonly allowed = new Set<string>();
  /** The answers about others, whom several agents may deal with at the same time. */
  private readonly answers = new Map<string, Promise<void>>();

  constructor(
    private readonly run: Run,
    private readonly space: Allowed,
  ) {}

  /** Environment variables for the agents' commands. */
  get variables(): Record<string, string> {
    // Git then refuses to use remotes, even if a script tries to.
    return this.space.remotePolicy === 'deny' ? { GIT_ALLOW_PROTOCOL: '' } : {};
  }

  /** Asks the user if necessary. Throws if the action isn't allowed. */
  async obtain(approval: Approval, agent: string): Promise<void> {
    const { profile, remotePolicy } = this.space;
    if (approval.reachesRemote && remotePolicy === 'deny') {
      throw new Error(
        'In this Space nothing may be pushed to or pulled from a remote. The user can change that in the Space settings.',
      );
    }
    if (this.isFree(approval)) return;
    if (profile === 'read_only' && approval.changesSomething) {
      throw new Error(
        'This Space may only be read. The user can change that below the message box.',
      );
    }
    if (!approval.isAboutOther) return this.ask(approval, agent);
    const answer = this.answers.get(approval.key) ?? this.ask(approval, agent);
    this.answers.set(approval.key, answer);
    return answer;
  }

  /** Call this if the user has approved it for all tasks. */
  allow(approval: Approval): void {
    this.allowed.add(approval.key);
  }

  private async ask(approval: Approval, agent: string): Promise<void> {
    const { decision } = await this.run.ask({
      interaction_type: 'approval',
      agent,
      title: approval.title,
      question: approval.question,
      target_resources: [approval.target],
      allowed_scopes: approval.isAboutOther ? ['run'] : ['once', 'run'],
    });
    if (!decision || !('decision' in decision) || decision.decision !== 'approved') {
      throw new Error(REFUSED);
    }
    if (decision.scope === 'run' || approval.isAboutOther) this.allow(approval);
  }

  /** Whether the user doesn't have to be asked. */
  isFree(approval: Approval): boolean {
    const { profile, remotePolicy } = this.space;
    if (this.allowed.has(approval.key)) return true;
    if (approval.reachesRemote && remotePolicy === 'prompt') return false;
    if (profile === 'full_access') return true;
    if (profile === 'auto_reviewer') return approval.isRoutine;
    return profile === 'workspace_write' && approval.isRoutine && approval.writesFile === true;
  }
}
