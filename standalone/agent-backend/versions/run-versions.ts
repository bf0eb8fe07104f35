import type { ChatRunRequest } from '#api/backend.ts';
import type { Records } from '#disk/records.ts';
import { Refused } from '../../http/routes.ts';
import { say } from '../../texts/index.ts';
import type { ReviewedRun } from '../changes/last-review.ts';
import { Review } from '../changes/review.ts';
import type { ChangeQueue } from './change-queue.ts';
import { git } from './git.ts';
import { Packing } from './packing.ts';
import {
  changeReference,
  hiddenReference,
  RUNS,
  runReference,
  sessionReference,
} from './references.ts';
import { currentBranch, findRepository, headOf, type Repository } from './repository.ts';
import { commitReviewed } from './reviewed-change.ts';
import type { SpaceVersions } from './space-versions.ts';
import { commitSnapshot, storeFiles } from './write-commits.ts';

export type VersionedRun = Pick<
  ChatRunRequest,
  'run_id' | 'project_id' | 'space_id' | 'question' | 'email' | 'user_id'
>;

interface KeptRun {
  run_id: string;
  project_id: string;
  space_id: string;
  question: string;
  folder: string;
  started_at: number;
  /** The commits with the folder's files before and after the run. */
  base: string;
  target: string | null;
}

type ChangedRun = Pick<KeptRun, 'run_id' | 'project_id' | 'question' | 'folder'>;

interface StoredChange {
  commit: string;
  missing: string[];
}

/** So much of a commit's id is enough for Git, and spares the model the rest. */
const SHORT_ID = 12;

/** What an earlier run has changed. */
export interface EarlierChange {
  /** When the user asked for it. What they said may be deleted later, and must not stay with another task. */
  cameIn: Date;
  /** Changes exactly what the run did. */
  commit: string;
  /** The files that aren't any more as the run has left them, for example because the user has edited them. */
  changedSince: string[];
  /** The files that only commands have changed. Meanwhile, the user may have done so, too. */
  byCommands: string[];
  /** What the commit leaves out, because the earlier content isn't known any more. */
  missing: string[];
}

/**
 * What each run changed in a Space's files. It is stored separately from the user's branches, which
 * stay as they are.
 */
export class RunVersions {
  private readonly runs;
  private readonly atWork = new Set<string>();
  private readonly packing = new Packing();
  /** Each session's last change: most of its messages come after the same one. */
  private readonly lastChanges = new Map<string, { key: string; stored: Promise<StoredChange> }>();

  constructor(
    records: Records,
    private readonly spaces: SpaceVersions,
    private readonly queue: ChangeQueue,
  ) {
    this.runs = records.table<KeptRun>('run_versions');
  }

  /**
   * Await this before the run touches the folder. Never rejects, because runs also work without
   * versions.
   */
  async before(run: VersionedRun, folder: string): Promise<void> {
    const { run_id, project_id, space_id, question } = run;
    if (!space_id || !this.areKept(run, folder)) return;
    await this.attempt(run_id, async () => {
      const repository = await openRepository(folder);
      // A resumed run keeps the state from before its first attempt.
      const base =
        this.runs.get(run_id)?.base ??
        (await snapshot(
          repository,
          await storeFiles(repository),
          'Initialize Quelix Project workspace',
        ));
      await git(folder, ['update-ref', runReference(run_id, 'base'), base]);
      if (!this.runs.get(run_id)) {
        const started_at = Date.now();
        const kept = { run_id, project_id, space_id, question, folder, started_at };
        this.runs.put(run_id, { ...kept, base, target: null });
      }
      this.atWork.add(run_id);
    });
  }

  /** Call this however the run ended. */
  async after({ run_id }: Pick<VersionedRun, 'run_id'>): Promise<void> {
    if (!this.atWork.has(run_id)) return;
    await this.attempt(run_id, async () => {
      try {
        const { run, repository } = await this.keepFiles(run_id);
        if (run.base === run.target) {
          // The run changed nothing, so it doesn't need a place in the history.
          await git(run.folder, ['update-ref', '-d', runReference(run_id, 'base')]);
        }
        void this.packing.added(repository);
      } finally {
        this.atWork.delete(run_id);
      }
    });
  }

  /**
   * Prepares `changeOf` for the session's next run, which would have to wait in a large folder. Call this when a run
   * has ended that kept its changes in `kept`. Never rejects.
   */
  async keepChange(runId: string, kept: string): Promise<void> {
    const run = this.runs.get(runId);
    if (!run?.target) return;
    try {
      const review = Review.open(kept);
      if (review && review.changes.length > 0) await this.storeChange(run, review, run.target);
    } catch {
      // The next run tries it again.
    }
  }

  /**
   * Returns what an earlier run of the session has changed. `run` is the one at work. Never rejects, because
   * agents also work without knowing this.
   */
  async changeOf(
    { run_id, question, cameIn, review }: ReviewedRun,
    run: Pick<VersionedRun, 'run_id'>,
    folder: string,
  ): Promise<EarlierChange | null> {
    const atWork = this.runs.get(run.run_id);
    if (!atWork) return null;
    try {
      const { project_id, base: now } = atWork;
      const changed = { run_id, project_id, question, folder };
      const { commit, missing } = await this.storeChange(changed, review, now);
      const byCommands = review.changes.filter(({ isByTool }) => !isByTool).map(({ path }) => path);
      const changedSince = await review.changedSince(folder);
      return { cameIn, commit: commit.slice(0, SHORT_ID), changedSince, byCommands, missing };
    } catch (error) {
      console.error(`Agents don't learn how to undo run ${run_id}:`, error);
      return null;
    }
  }

  /** Stores it only once. `now` is a commit with the folder's files. */
  private storeChange(run: ChangedRun, review: Review, now: string): Promise<StoredChange> {
    const { run_id, project_id } = run;
    const key = `${run_id} ${review.base} ${review.target}`;
    const known = this.lastChanges.get(project_id);
    if (known?.key === key) return known.stored;
    const change = { key, stored: this.commitChange(run, review, now) };
    this.lastChanges.set(project_id, change);
    change.stored.catch(() => {
      if (this.lastChanges.get(project_id) === change) this.lastChanges.delete(project_id);
    });
    return change.stored;
  }

  private async commitChange(
    { run_id, question, folder }: ChangedRun,
    review: Review,
    now: string,
  ): Promise<StoredChange> {
    const { base, target } = this.runs.get(run_id) ?? {};
    const repository = await openRepository(folder);
    // Git may have forgotten them unless they differ.
    const [before, after] = base === target ? [now, now] : [base, target ?? now];
    const snapshots = { now, ...(base && { before, after }) };
    const message = subjectOf({ question });
    const stored = await commitReviewed(repository, { review, snapshots, message });
    // Otherwise Git would remove it some day.
    await git(folder, ['update-ref', changeReference(run_id), stored.commit]);
    return stored;
  }

  /** The versions stay in the folder, which belongs to the user. */
  forgetSpace(spaceId: string): void {
    this.runs.removeWhere(({ space_id }) => space_id === spaceId);
  }

  forgetSession(projectId: string): void {
    this.lastChanges.delete(projectId);
    this.runs.removeWhere(({ project_id }) => project_id === projectId);
  }

  forget(runId: string): void {
    this.runs.remove(runId);
  }

  sessions(): string[] {
    return this.runs.all().map(({ project_id }) => project_id);
  }

  /** Returns a function that tells which session one of our references belongs to. */
  projectFinder(): (reference: string) => string | undefined {
    const projects = new Map(
      this.runs.all().map(({ project_id }) => [sessionReference(project_id), project_id]),
    );
    return (reference) => {
      const [runId = ''] = reference.slice(RUNS.length).split('/');
      return reference.startsWith(RUNS)
        ? this.runs.get(runId)?.project_id
        : projects.get(reference);
    };
  }

  areKept({ space_id = '', email, user_id }: VersionedRun, folder: string): boolean {
    return this.spaces.isOn({ id: space_id, user: { email, user_id } }, folder);
  }

  /** Stores the current state of the files. Reuses the last commit if nothing has changed. */
  private async keepFiles(runId: string): Promise<{ run: KeptRun; repository: Repository }> {
    const run = this.runs.get(runId);
    if (!run) throw new Refused(404, say('No versions were kept of this task'));
    const { folder, base, target } = run;
    const repository = await openRepository(folder);
    const tree = await storeFiles(repository);
    if (tree === (await treeOf(folder, target ?? base))) {
      return { repository, run: target ? run : this.end(run, base) };
    }
    const commit = await snapshot(repository, tree, `Checkpoint ${subjectOf(run)}`);
    await git(folder, ['update-ref', runReference(runId, 'integration'), commit]);
    const shown = sessionReference(run.project_id);
    const branch = repository.isCreatedHere ? shown : hiddenReference(shown);
    // If this branch is checked out, moving it would show all files as changed.
    if ((await currentBranch(repository)) !== branch) {
      await git(folder, ['update-ref', branch, commit]);
    }
    return { repository, run: this.end(run, commit) };
  }

  private end(run: KeptRun, target: string): KeptRun {
    const ended = { ...run, target };
    // The user may have deleted it in the meantime.
    return this.runs.get(run.run_id) ? this.runs.put(run.run_id, ended) : ended;
  }

  private async attempt(runId: string, work: () => Promise<void>): Promise<void> {
    try {
      await this.queue.run(runId, work);
    } catch (error) {
      console.error(`No version was kept for run ${runId}:`, error);
    }
  }
}

function subjectOf({ question }: Pick<KeptRun, 'question'>): string {
  const [subject = ''] = question.trim().split('\n');
  return subject.slice(0, 72);
}

async function openRepository(folder: string): Promise<Repository> {
  const repository = await findRepository(folder);
  if (repository) return repository;
  throw new Refused(404, say('The versions of this folder are gone'));
}

async function snapshot(repository: Repository, tree: string, message: string): Promise<string> {
  return commitSnapshot(repository, { tree, parent: await headOf(repository), message });
}

async function treeOf(folder: string, commit: string): Promise<string> {
  return (await git(folder, ['rev-parse', '--verify', `${commit}^{tree}`])).trim();
}
