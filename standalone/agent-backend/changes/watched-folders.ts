import { existsSync, mkdirSync, realpathSync, statSync } from 'node:fs';
import type { ReadFolders } from '../read-folders.ts';
import { removeLeftLocks } from '../versions/left-locks.ts';
import { FolderCopies } from './folder-copies.ts';
import { KeptChanges } from './kept-changes.ts';
import { RunChanges } from './run-changes.ts';

/** Copies stay for the next task, which then only has to copy what has changed. */
const IDLE_MS = 10 * 60_000;

interface Watched {
  copies: FolderCopies;
  runs: Set<RunChanges>;
  closing?: NodeJS.Timeout;
}

/** The folders in which agents are at work, or were a short while ago. */
export class WatchedFolders {
  private readonly folders = new Map<string, Watched>();
  private readonly recoveries = new Map<string, Promise<unknown>>();
  private readonly place;

  /** `place` is the folder for their copies. */
  constructor(
    place: string,
    private readonly readMany?: ReadFolders,
  ) {
    mkdirSync(place, { recursive: true, mode: 0o700 });
    this.place = realpathSync(place);
  }

  /** `kept` is the folder for what the run changes. */
  begin(runId: string, given: string, kept: string): RunChanges {
    const folder = realpathSync(given);
    // A disk that was gone meanwhile may be back as another device.
    const key = `${statSync(folder).dev} ${folder}`;
    const watched = this.folders.get(key) ?? this.watch(key, folder);
    const { copies } = watched;
    clearTimeout(watched.closing);
    const run = new RunChanges({ runId, folder, copies, kept: new KeptChanges(kept) }, () => {
      watched.runs.delete(run);
      if (watched.runs.size > 0) return;
      const forget = () => {
        this.folders.delete(key);
        copies.close();
      };
      watched.closing = setTimeout(forget, copies.isFilling ? 0 : IDLE_MS).unref();
    });
    watched.runs.add(run);
    return run;
  }

  /**
   * Finds out what a run did if the program ended during one of its calls. Call this when the
   * program starts, because later changes may be the user's. What the call has started may go on until
   * `hasEnded` resolves.
   */
  recover(runId: string, kept: string, hasEnded: Promise<void> = Promise.resolve()): void {
    const { atWorkSince = null, folder = '' } = new KeptChanges(kept).read() ?? {};
    // The next attempt of the run looks again if the folder can't be reached now.
    if (atWorkSince === null || !existsSync(folder)) return;
    const recovery = hasEnded.then(async () => {
      if (!existsSync(folder)) return;
      const run = this.begin(runId, folder, kept);
      await run.manifest().finally(run.end);
      // A Git that was killed has left them.
      void removeLeftLocks(folder, atWorkSince);
    });
    this.recoveries.set(runId, recovery);
  }

  /** Resolves when everything is known that the run did before the program started. */
  async recovered(runId: string): Promise<void> {
    await this.recoveries.get(runId);
  }

  /** Call this when the program ends, so that what the user changes afterwards isn't a run's. */
  close(): void {
    for (const { runs } of this.folders.values()) for (const run of runs) run.interrupt();
  }

  private watch(key: string, folder: string): Watched {
    const watched = {
      copies: new FolderCopies(folder, this.place, this.readMany),
      runs: new Set<RunChanges>(),
    };
    this.folders.set(key, watched);
    return watched;
  }
}
