/*
 * Serves a run's changes: the list, a file's contents for display, and the raw bytes of one side.
 * Each request first passes through `find`, which checks account and space and waits for recovery.
 * The two routes for single files go on through `findListed`, which also compares the caller's
 * base and target with the current review. A missing review is a normal answer for the list, but a
 * 404 for the others.
 */
import type { GitChangeQuery, GitChanges } from '#api/git.ts';
import type { AccountId } from '#api/user.ts';
import { Refused, requiredText } from '../../http/routes.ts';
import { say } from '../../texts/index.ts';
import type { BackendRoutes } from '../account.ts';
import type { RunStore } from '../runs/run-store.ts';
import { Review } from './review.ts';
import type { WatchedFolders } from './watched-folders.ts';

type Asked = { [Key in keyof GitChangeQuery]?: string };

/** What runs have changed. */
export function changeRoutes(runs: RunStore, watched: WatchedFolders): BackendRoutes {
  // Holds one list for all callers. It keeps the promise, not the result, so a second request that
  // comes while the first is still listing shares its work.
  let listed: { key: string; changes: Promise<GitChanges> } | undefined;

  async function find(
    runId: string,
    caller: AccountId,
    { space_id }: Asked,
  ): Promise<Review | null> {
    const run = runs.get(runId);
    // A run without an account passes for any caller. The space is compared only if both the query
    // and the run name one.
    if (!run || (run.account ?? caller) !== caller) return null;
    if (space_id && run.space_id && run.space_id !== space_id) return null;
    // Opened any earlier, the review could lack what an interrupted call had changed.
    await watched.recovered(runId);
    return Review.open(runs.changesOf(runId));
  }

  /** The page names the changes that it has listed, so that the contents match its list. */
  async function findListed(runId: string, caller: AccountId, query: Asked): Promise<Review> {
    const review = await find(runId, caller, query);
    if (!review) throw new Refused(404, say('No versions were kept of this task'));
    // An identifier that is left out counts as current, so only those that are sent can lead to
    // the 409.
    const { base_commit = review.base, target_commit = review.target } = query;
    if (base_commit === review.base && target_commit === review.target) return review;
    throw new Refused(409, say('The files changed since this list of changes was made'));
  }

  return {
    'GET /runs/{runId}/git/changes': async ({ parameters: { runId }, query, caller }) => {
      const review = await find(runId, caller, query);
      // An error status would show up in the browser's console.
      if (!review) return { available: false };
      // The chat asks for the totals, and then the review for the same changes.
      const key = `${runId} ${review.base} ${review.target}`;
      // New changes alter the base or target and so the key, which replaces the old list.
      if (listed?.key !== key) listed = { key, changes: review.list() };
      return listed.changes;
    },
    'GET /runs/{runId}/git/changes/content': async ({ parameters: { runId }, query, caller }) => {
      const review = await findListed(runId, caller, query);
      const contents = await review.contents(requiredText(query, 'path'));
      if (contents) return contents;
      throw new Refused(404, say('File not found'));
    },
    'GET /runs/{runId}/git/changes/blob': async ({ parameters: { runId }, query, caller }) => {
      const { side } = query;
      if (side !== 'before' && side !== 'after') throw new Refused(422, 'side is missing');
      const review = await findListed(runId, caller, query);
      const bytes = await review.bytes(requiredText(query, 'path'), side);
      if (!bytes) throw new Refused(404, say('File not found'));
      return new Response(new Uint8Array(bytes), {
        headers: {
          'Content-Type': 'application/octet-stream',
          'X-Content-Type-Options': 'nosniff',
        },
      });
    },
  };
}
