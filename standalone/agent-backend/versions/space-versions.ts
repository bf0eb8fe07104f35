/*
 * Turns version history on and off for a user's Space, reports its status and history, and makes
 * save points. Records hold the folder for which versions are on, the commits that are save
 * points, and the pushes, while the files' versions themselves are in the folder's Git repository.
 * Turning on and saving go through the change queue under the key of user and Space. A save reads
 * the state, refuses if it isn't the one the user saw, writes a tree and a commit, and moves a
 * reference last. In a repository created here that is HEAD, in any other one a reference of the
 * Space's own.
 */
import type { GitHistory, GitStatus, SavedFiles, SavePoint } from '#api/git.ts';
import type { User } from '#api/user.ts';
import type { Records } from '#disk/records.ts';
import { Refused } from '../../http/routes.ts';
import { say } from '../../texts/index.ts';
import type { ChangeQueue } from './change-queue.ts';
import { GitMissing, git } from './git.ts';
import { isLarge, readBranches, readCommits } from './list-commits.ts';
import { savePointsOf } from './references.ts';
import {
  createRepository,
  findObstacle,
  findRepository,
  type Repository,
  settingOf,
  Unusable,
} from './repository.ts';
import { findUnsaved, readWorkingState } from './working-state.ts';
import {
  checkDisk,
  commitTree,
  despiteChanges,
  type Person,
  stageForUser,
  storable,
  treeWith,
} from './write-commits.ts';

export interface UsersSpace {
  id: string;
  user: User;
}

/**
 * `rootOf` returns null for a Space without a folder. Status reports that as a state, while the
 * other operations refuse it.
 */
export interface SpaceFolders {
  rootOf(spaceId: string, user: User): string | null;
  /** Returns where a Space's folder is now that was at `path` before. */
  placeOf(path: string, spaceId: string, user: User): string;
}

/**
 * `space` holds the key from keyOf, not the bare id, and is taken off again before the history is
 * returned.
 */
type Push = NonNullable<GitHistory['operations']>[number] & { space: string };

const MOST_PENDING = 1000;
const MOST_COMMITS = 1000;

/** The versions of their Spaces' files that users keep. */
export class SpaceVersions {
  /** By Space, the folder for which the user turned versions on. */
  private readonly folders;
  /**
   * Serves as a set of commit ids. The history can't tell a save point from the commit alone, so
   * it looks here.
   */
  private readonly savePoints;
  private readonly pushes;

  constructor(
    records: Records,
    private readonly spaces: SpaceFolders,
    private readonly queue: ChangeQueue,
  ) {
    this.folders = records.table<string>('versioned_folders');
    this.savePoints = records.table<true>('save_points');
    this.pushes = records.table<Push>('pushes');
  }

  /**
   * Problems with the folder, the repository or Git become a state in the answer, and other errors
   * are thrown. Consent is only asked for if there is no repository: with an existing one that is
   * off, `consent_required` stays false.
   */
  async status(space: UsersSpace): Promise<GitStatus> {
    const folder = this.spaces.rootOf(space.id, space.user);
    if (folder === null) return statusWithout('no_folder');
    try {
      const repository = await findRepository(folder);
      if (!repository) return { ...statusWithout('off'), consent_required: true };
      if (!this.isOn(space, folder)) return statusWithout('off');

      const [state, obstacle] = await Promise.all([
        readWorkingState(repository, savePointsOf(space.id)),
        findObstacle(repository),
      ]);
      // This needs the state that was just read, so it can't join the parallel reads above.
      const pending = await findUnsaved(repository, state);
      return {
        enabled: true,
        consent_required: false,
        state: obstacle?.state ?? 'ready',
        diagnostics: { healthy: obstacle === null, repo_state: { digest: state.versions } },
        pending_managed_paths: pending.slice(0, MOST_PENDING),
        pending_managed_paths_truncated: pending.length > MOST_PENDING,
      };
    } catch (error) {
      if (error instanceof GitMissing) return statusWithout('git_missing');
      if (!(error instanceof Unusable)) throw error;
      // The user's choice stays visible although the repository can't be used at the moment.
      return { ...statusWithout(error.state), enabled: this.isOn(space, folder) };
    }
  }

  /** Uses the existing repository. A new one is only created with the user's consent. */
  turnOn(space: UsersSpace, mayCreate: boolean): Promise<void> {
    // In the queue, the check for a repository and its creation don't interleave with a save in
    // the same Space.
    return this.queue.run(keyOf(space), async () => {
      const folder = this.folderOf(space);
      if (!(await findRepository(folder))) {
        if (!mayCreate) {
          throw new Refused(409, {
            code: 'consent_required',
            message: say(
              'Version history needs a Git repository in this folder. Agree to it first.',
            ),
          });
        }
        await createRepository(folder);
      }
      // Recorded last, so that a failed creation leaves versions off.
      this.folders.put(keyOf(space), folder);
    });
  }

  /** The repository stays. */
  turnOff(space: UsersSpace): void {
    this.folders.remove(keyOf(space));
  }

  /** The repository stays, because the folder belongs to the user. */
  forget(space: UsersSpace): void {
    this.turnOff(space);
    this.pushes.removeWhere((push) => push.space === keyOf(space));
    this.queue.forget(keyOf(space));
  }

  /**
   * Keeps all changed files in the folder, except for unreadable ones. Also those that changed since
   * the user looked: while agents work, that may be every second.
   */
  save(space: UsersSpace, request: SavePoint): Promise<SavedFiles> {
    // A message of nothing but spaces counts as empty and gets the default text.
    const message = request.message.trim() || 'Save progress';
    // The answer is kept by request id and message. The digest isn't part of that, so a repeated
    // request gets its first answer even though its own save has changed the digest since.
    return this.queue.once(keyOf(space), request.operation_request_id, message, () =>
      despiteChanges('savePoint', () =>
        this.saveOnce(space, message, request.expected_repo_state_digest),
      ),
    );
  }

  /**
   * Reads the whole state itself instead of taking it from the caller, so each call works with
   * current files. Nothing is written before the obstacle, the digest, the pending files and the
   * disk have been checked.
   */
  private async saveOnce(
    space: UsersSpace,
    message: string,
    expectedState: string | null,
  ): Promise<SavedFiles> {
    const repository = await this.repositoryOf(space);
    const obstacle = await findObstacle(repository);
    if (obstacle) throw obstacle;
    const state = await readWorkingState(repository, savePointsOf(space.id));
    // Comes before the search for pending files, so a user with an outdated view is told to look
    // again and not that nothing has changed.
    refuseOtherState(state.versions, expectedState);
    const pending = await findUnsaved(repository, state);
    if (pending.length === 0) throw new Refused(409, say('No files have changed'));

    await checkDisk(repository, pending);
    const readable = await storable(repository.folder, state.changed);
    const { tree, stored } = await treeWith(repository, readable);
    // `stored` says what really got into the tree. If a.txt and b.x are pending and only a.txt
    // could be stored, `paths` is [a.txt] and `left_out` is [b.x].
    const saved = new Set(stored);
    const paths = pending.filter((path) => saved.has(path));
    const leftOut = pending.filter((path) => !saved.has(path));
    const answer = { paths, ...(leftOut.length > 0 && { left_out: leftOut }) };
    // Without a single stored file, a commit would only repeat the previous version.
    if (paths.length === 0) return answer;

    // The last save point goes before HEAD, so that the Space's save points form a chain even
    // where HEAD doesn't follow them.
    const parent = state.lastSavePoint ?? state.head;
    const author = authorOf(repository, space.user);
    const commit = await commitTree(repository, { tree, parent, message, author });
    if (repository.isCreatedHere) {
      // Staging comes first, because it fails if another Git process is using the index.
      await stageForUser(repository, paths);
      // The reflog entry takes one line, so a message of several lines gives only its first.
      const [subject] = message.split('\n');
      const log = ['-m', `commit: ${subject}`];
      // The last argument is the value the reference must still have. If someone committed since
      // the state was read, Git refuses to move it, and their commit isn't dropped from the
      // branch.
      await git(repository.folder, ['update-ref', ...log, 'HEAD', commit, state.head ?? '']);
    } else {
      // What the user commits, and pushes, is their own business.
      const last = state.lastSavePoint ?? '';
      // HEAD, the branch and the user's index stay untouched here. The old value guards against a
      // concurrent save in the same way.
      await git(repository.folder, ['update-ref', savePointsOf(space.id), commit, last]);
    }
    // Only after the reference has moved, so that a failed update leaves no record of a save
    // point.
    this.savePoints.put(commit, true);
    return answer;
  }

  async history(
    space: UsersSpace,
    limit: number,
    projectOf: (reference: string) => string | undefined,
  ): Promise<GitHistory> {
    const repository = await this.repositoryOf(space);
    // Keeps the limit between 1 and 1000: 0 becomes 1, and 5000 becomes 1000.
    const most = Math.min(Math.max(1, limit), MOST_COMMITS);
    const savePoints = savePointsOf(space.id);
    const isSavePoint = (oid: string) => this.savePoints.get(oid) !== undefined;
    const [branches, commits, warning, { digest }] = await Promise.all([
      readBranches(repository, savePoints, projectOf),
      readCommits(repository, savePoints, { limit: most, isSavePoint }),
      isLarge(repository),
      readWorkingState(repository, savePoints),
    ]);
    // The limit applies to pushes too, counted from the end of the list after those of other
    // Spaces are filtered out.
    return {
      branches,
      commits,
      operations: this.pushes
        .all()
        .filter((push) => push.space === keyOf(space))
        .slice(-most)
        .map(({ space: _, ...push }) => push),
      large_repository: { warning },
      repo_state_digest: digest,
    };
  }

  remember(space: UsersSpace, push: Omit<Push, 'space'>): void {
    this.pushes.put(push.operation_id, { ...push, space: keyOf(space) });
  }

  /** Refuses the request if versions are off. */
  async repositoryOf(space: UsersSpace): Promise<Repository> {
    const folder = this.folderOf(space);
    // Also ends in the refusal below if versions are on but the repository has since disappeared.
    const repository = this.isOn(space, folder) ? await findRepository(folder) : null;
    if (repository) return repository;
    throw new Refused(409, { code: 'off', message: say('Version history is off for this Space.') });
  }

  /** The user's consent is for one folder, but the Space may have a different one by now. */
  isOn(space: UsersSpace, folder: string): boolean {
    const { id, user } = space;
    const versioned = this.folders.get(keyOf(space));
    return (
      versioned !== undefined &&
      this.spaces.placeOf(versioned, id, user) === folder &&
      this.spaces.rootOf(id, user) === folder
    );
  }

  private folderOf({ id, user }: UsersSpace): string {
    const folder = this.spaces.rootOf(id, user);
    if (folder) return folder;
    throw new Refused(409, { code: 'no_folder', message: say('This Space has no folder.') });
  }
}

/**
 * Includes the user, so that two users of a Space with the same id share neither the setting nor
 * the queue.
 */
export function keyOf({ id, user }: UsersSpace): string {
  return `${user.email}|${id}`;
}

/** Uses the name from Git's settings if there is one. */
export function authorOf(repository: Repository, { email }: User): Person {
  return {
    name: settingOf(repository, 'user.name') || email.split('@')[0] || email,
    email: settingOf(repository, 'user.email') || email,
  };
}

/**
 * A request without a digest is refused as well, because null equals no digest.
 */
export function refuseOtherState(digest: string, expected: string | null): void {
  if (digest === expected) return;
  throw new Refused(409, {
    code: 'repository_changed',
    message: say('The files or versions of this Space changed meanwhile. Look at them again.'),
  });
}

/**
 * Only `off` counts as healthy, since there nothing is wrong. There is no digest, so callers must
 * expect `repo_state` to be null.
 */
function statusWithout(state: string): GitStatus {
  return {
    enabled: false,
    consent_required: false,
    state,
    diagnostics: { healthy: state === 'off', repo_state: null },
    pending_managed_paths: [],
    pending_managed_paths_truncated: false,
  };
}
