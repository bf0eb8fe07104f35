import type { User } from '#api/user.ts';
import type { Records } from '#disk/records.ts';
import { ChangeQueue } from './change-queue.ts';
import { RunVersions, type VersionedRun } from './run-versions.ts';
import { type SpaceFolders, SpaceVersions } from './space-versions.ts';
import { Operations } from './typed-commands.ts';

/** The history of Spaces' files, kept with Git in their own folders. */
export class Versions {
  readonly spaces: SpaceVersions;
  readonly runs: RunVersions;
  readonly operations: Operations;

  constructor(
    records: Records,
    private readonly folders: SpaceFolders,
  ) {
    const queue = new ChangeQueue(records);
    this.spaces = new SpaceVersions(records, folders, queue);
    this.runs = new RunVersions(records, this.spaces, queue);
    this.operations = new Operations(this.spaces, queue);
  }

  isKept(spaceId: string, user: User): boolean {
    const folder = this.folders.rootOf(spaceId, user);
    return folder !== null && this.spaces.isOn({ id: spaceId, user }, folder);
  }

  /**
   * Await this before a run touches its folder. Never rejects, because runs also work without
   * versions.
   */
  beforeRun(run: VersionedRun, folder: string): Promise<void> {
    return this.runs.before(run, folder);
  }

  /** Call this however the run ended. Never rejects. */
  afterRun(run: Pick<VersionedRun, 'run_id'>): Promise<void> {
    return this.runs.after(run);
  }
}
