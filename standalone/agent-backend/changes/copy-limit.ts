import { setImmediate as nextTurn, setTimeout as pause } from 'node:timers/promises';
import { createTurns } from '#api/turns.ts';
import { Review } from './review.ts';
import { RunCopies } from './run-copies.ts';

const MOST_BYTES = 2_000_000_000;
/** Looking at all runs takes a moment, so this much is left for the next ones. */
const LEFT_FREE = 0.1;
/** After each run, for others who wait. Counting the lines of long texts takes a moment. */
const PAUSE_MS = 20;

/** Removes the copies of the oldest runs when those of all runs need too much room. */
export class CopyLimit {
  /** Null until it is known. */
  private size: number | null = null;
  private readonly inTurn = createTurns();

  constructor(
    /** The folders for what runs have changed, newest first. */
    private readonly folders: () => string[],
    private readonly mostBytes = MOST_BYTES,
  ) {}

  /** Call this when a run has ended that kept its changes in this folder. Never rejects. */
  async runEnded(folder: string): Promise<void> {
    try {
      await this.inTurn(async () => {
        if (this.size !== null) this.size += sum(new RunCopies(folder).sizes().values());
        if (this.size === null || this.size > this.mostBytes) this.size = await this.makeRoom();
      });
    } catch (error) {
      console.error('Old copies of changed files could not be removed:', error);
    }
  }

  /** Returns how much is left. */
  private async makeRoom(): Promise<number> {
    const known = new Set<string>();
    let total = 0;
    const runs: { folder: string; sizeUpToHere: number }[] = [];
    for (const folder of this.folders()) {
      for (const [name, size] of new RunCopies(folder).sizes()) {
        if (!known.has(name)) total += size;
        known.add(name);
      }
      runs.push({ folder, sizeUpToHere: total });
      await nextTurn();
    }
    if (total <= this.mostBytes) return total;
    const room = this.mostBytes * (1 - LEFT_FREE);
    for (const { folder, sizeUpToHere } of runs) {
      if (sizeUpToHere <= room) continue;
      const review = Review.open(folder);
      if (!review || (await review.keepCounts())) new RunCopies(folder).remove();
      await pause(PAUSE_MS);
    }
    return room;
  }
}

function sum(numbers: Iterable<number>): number {
  let total = 0;
  for (const one of numbers) total += one;
  return total;
}
