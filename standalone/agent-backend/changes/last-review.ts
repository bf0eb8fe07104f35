import { realpath } from 'node:fs/promises';
import type { ChatRunRequest } from '#api/backend.ts';
import type { RunStore } from '../runs/run-store.ts';
import { Review } from './review.ts';
import type { WatchedFolders } from './watched-folders.ts';

export interface ReviewedRun {
  run_id: string;
  /** The user's request. */
  question: string;
  /** When the request came in. */
  cameIn: Date;
  review: Review;
}

/**
 * Returns the session's last run before this one that has changed any files. Null if it did so in another
 * folder.
 */
export async function findLastReview(
  { run_id, project_id }: Pick<ChatRunRequest, 'run_id' | 'project_id'>,
  folder: string,
  { runs, watched }: { runs: RunStore; watched: WatchedFolders },
): Promise<ReviewedRun | null> {
  for (const earlier of runs.earlierRuns(project_id, run_id)) {
    await watched.recovered(earlier.run_id);
    const review = Review.open(runs.changesOf(earlier.run_id));
    if (!review || review.changes.length === 0) continue;
    const isHere = review.folder === (await realpath(folder));
    const { question, created_at } = earlier;
    const cameIn = new Date(created_at * 1000);
    return isHere ? { run_id: earlier.run_id, question, cameIn, review } : null;
  }
  return null;
}
