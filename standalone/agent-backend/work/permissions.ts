import type { PermissionProfile } from '#api/backend.ts';
import type { Run } from '../runs/run.ts';
import type { Wish } from './tools/tool.ts';

const REFUSED =
  "The user refused this. Don't try to reach the same in another way: go on without it, or say what is missing.";

/** What the agents of a run may do, as the user chose for the Space. */
export class Permissions {
  private readonly allowed = new Set<string>();

  constructor(
    private readonly run: Run,
    private readonly profile: PermissionProfile['profile_name'],
  ) {}

  /** Asks the user where that is wanted; fails when it may not be done. */
  async obtain(wish: Wish, agent: string): Promise<void> {
    if (this.profile === 'full_access' || this.allowed.has(wish.key)) return;
    if (this.profile === 'read_only' && wish.changesSomething) {
      throw new Error(
        'This Space may only be read. The user can change that below the message box.',
      );
    }
    if (this.profile === 'auto_reviewer' && wish.isRoutine) return;
    const { decision } = await this.run.ask({
      interaction_type: 'approval',
      agent,
      title: wish.title,
      question: wish.question,
      target_resources: [wish.target],
      allowed_scopes: ['once', 'run'],
    });
    if (!decision || !('decision' in decision) || decision.decision !== 'approved') {
      throw new Error(REFUSED);
    }
    if (decision.scope === 'run') this.allowed.add(wish.key);
  }
}
