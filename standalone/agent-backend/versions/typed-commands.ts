/*
 * Runs the Git commands that a user types in a Space's folder, with a confirmation for those that
 * change something. `preview` classifies a command and returns a digest of it, and `run` computes
 * that digest again and refuses the command if the two differ. Confirmed commands go through the
 * change queue to `carryOut`, while reading ones go there directly. `carryOut` looks at the
 * repository as it is by then, starts Git with the user's identity and limits, and has successful
 * pushes remembered.
 */
import { createHmac, randomBytes, randomUUID } from 'node:crypto';
import type { GitOperation, GitOperationPreview, GitOperationResult } from '#api/git.ts';
import { Refused } from '../../http/routes.ts';
import { say } from '../../texts/index.ts';
import { type CommandKind, kindOf, remoteOf, sourcesOf } from './allowed-commands.ts';
import type { ChangeQueue } from './change-queue.ts';
import { git, runGit } from './git.ts';
import { savePointsOf } from './references.ts';
import { farReachingSettings, headOf, type Repository } from './repository.ts';
import {
  authorOf,
  keyOf,
  refuseOtherState,
  type SpaceVersions,
  type UsersSpace,
} from './space-versions.ts';
import { readWorkingState } from './working-state.ts';
import { identityOf } from './write-commits.ts';

const SHOWN_OUTPUT = 100_000;
/**
 * In milliseconds, so a command gets two minutes.
 */
const PATIENCE = 2 * 60_000;
/** Other protocols can start programs, or write to folders on this computer. */
const PROTOCOLS = 'https:http:ssh:git';

type Command = Pick<GitOperation, 'operation_request_id' | 'argv'>;

/** Git commands that the user types. */
export class Operations {
  /** Signs the previews, so that only a command whose preview was shown can be confirmed. */
  private readonly secret = randomBytes(32);

  constructor(
    private readonly versions: SpaceVersions,
    private readonly queue: ChangeQueue,
  ) {}

  /**
   * Doesn't start the command, and reports a forbidden one instead of throwing. For example,
   * `config core.editor x` gives `not_allowed` and `deny`. It gets a digest too, but that is of no
   * use, because `run` checks the kind before the digest.
   */
  async preview(space: UsersSpace, command: Command): Promise<GitOperationPreview> {
    const repository = await this.versions.repositoryOf(space);
    const settings = await farReachingSettings(repository);
    // A single far-reaching setting rules out every command, even a reading one.
    const kind = settings.length > 0 ? null : kindOf(command.argv);
    return {
      classification: kind ?? 'not_allowed',
      effect: kind ? 'allow' : 'deny',
      display_argv: ['git', ...command.argv],
      requires_confirmation: kind !== null && kind !== 'read',
      action_digest: this.digestOf(space, command),
    };
  }

  async run(space: UsersSpace, operation: GitOperation): Promise<GitOperationResult> {
    const { argv, operation_request_id, confirmed_action_digest } = operation;
    const kind = kindOf(argv);
    if (!kind) throw new Refused(403, say('This Git command is not allowed here'));
    if (kind === 'read') return this.carryOut(space, argv, kind);

    // Differs if there was no preview, or if the Space, the request's id or an argument is another
    // one.
    if (confirmed_action_digest !== this.digestOf(space, operation)) {
      throw new Refused(409, say('This Git command was not confirmed. Preview it first.'));
    }
    // The work is handed over as a function, so `carryOut` checks settings and state when the
    // queue calls it, not when the request arrives.
    return this.queue.once(keyOf(space), operation_request_id, argv, () =>
      this.carryOut(space, argv, kind, operation.expected_repo_state_digest),
    );
  }

  private async carryOut(
    space: UsersSpace,
    argv: string[],
    kind: CommandKind,
    expectedState: string | null = null,
  ): Promise<GitOperationResult> {
    const repository = await this.versions.repositoryOf(space);
    // Read again, because the settings may have changed since the preview, and reading commands
    // may have had none. The message names the first one found.
    const [setting] = await farReachingSettings(repository);
    if (setting) {
      throw new Refused(
        403,
        say('The Git setting "{setting}" of this folder could make the command do something else', {
          setting,
        }),
      );
    }
    // The user has confirmed the command for the state they saw. A new commit, branch or changed
    // file gives another digest.
    if (kind !== 'read') {
      const { digest } = await readWorkingState(repository, savePointsOf(space.id));
      refuseOtherState(digest, expectedState);
    }
    // This must be counted before the push.
    const outgoing = kind === 'publish' ? await countOutgoing(repository, argv) : undefined;
    // A failure of Git arrives as an exit code here, which the next step has to check.
    const { exitCode, stdout, stderr, cut } = await runGit(repository.folder, argv, {
      env: {
        ...identityOf(authorOf(repository, space.user)),
        GIT_ALLOW_PROTOCOL: PROTOCOLS,
      },
      limit: SHOWN_OUTPUT,
      mustFinish: kind !== 'read',
      patience: PATIENCE,
    });
    // A reading command is ended as soon as there is enough output to show.
    if (exitCode !== 0 && !(kind === 'read' && cut.size > 0)) {
      // Some commands explain themselves on stdout, such as a commit without changes, so that is
      // the second choice.
      const reason = stderr.trim() || stdout.toString().trim() || say('Git ended without a reason');
      throw new Refused(422, { code: 'git_failed', message: reason });
    }
    // Comes after the check of the exit code, so a failed push isn't remembered.
    if (kind === 'publish') await this.rememberPush(space, repository, argv);
    return {
      stdout: stdout.toString(),
      stderr,
      stdout_truncated: cut.has('stdout'),
      stderr_truncated: cut.has('stderr'),
      ...(outgoing !== undefined && { publish_scan: { outgoing_object_count: outgoing } }),
    };
  }

  private async rememberPush(
    space: UsersSpace,
    repository: Repository,
    argv: string[],
  ): Promise<void> {
    // A dry run sends nothing, so it doesn't belong in the history.
    if (argv.includes('-n') || argv.includes('--dry-run')) return;
    this.versions.remember(space, {
      operation_id: randomUUID(),
      kind: 'push',
      head_oid: (await headOf(repository)) ?? '',
      remote_name: remoteOf(argv),
      occurred_at: Math.floor(Date.now() / 1000),
    });
  }

  /**
   * JSON keeps the arguments apart: `["a b"]` and `["a","b"]` get different digests. The secret is
   * made anew for each instance, so a preview can't be confirmed after a restart.
   */
  private digestOf(space: UsersSpace, { operation_request_id, argv }: Command): string {
    return createHmac('sha256', this.secret)
      .update(JSON.stringify([keyOf(space), operation_request_id, argv]))
      .digest('hex');
  }
}

/**
 * Returns how many commits, folders and files a push sends, as far as the remote's state is known.
 */
async function countOutgoing({ folder }: Repository, argv: string[]): Promise<number | undefined> {
  // Matches the remote's branches as this repository last saw them. Without a named remote,
  // `origin` is assumed.
  const known = `--remotes=${remoteOf(argv) ?? 'origin'}`;
  // Lists one object per line. A first commit with one file gives 3: the commit, its folder and
  // the file.
  const command = ['rev-list', '--objects', ...sourcesOf(argv), '--not', known];
  // The push itself will report what is wrong with the names.
  const objects = await git(folder, command).catch(() => undefined);
  // Without the filter, the empty piece after the last line break would count, and an empty output
  // would give 1 instead of 0. If Git failed, the result stays undefined and the answer has no
  // `publish_scan`.
  return objects?.split('\n').filter(Boolean).length;
}
