/*
 * Shows a thinking-effort choice for a session at once and saves it to the cloud afterwards.
 * `thinkingEffortRevisions` holds an entry for a session with unsaved or recently confirmed
 * choices; the actions, the merging of cloud lists and the removal functions all work on it. Saves
 * of one session run one after another, and just the latest may change what is shown. An entry
 * goes when a current record arrives with nothing pending, or when it has no further use.
 */
import type { CloudProject } from '#api/cloud.ts';
import { spaceStore } from '#page/foundation/spaces/space-store.ts';
import { stepTimestampMs } from '../events/run-event.ts';
import { normalizeThinkingEffort, type ThinkingEffort } from '../models/thinking-effort.ts';
import { metaOf, saveProjectMetadata } from './model-actions.ts';
import {
  changeProject,
  findProject,
  type ProjectStoreApi,
  syncProjectMeta,
  type ThinkingEffortActions,
} from './project-state.ts';
import type { ProjectRuntime } from './project-types.ts';

/** Null means that the default applies. */
type Choice = ThinkingEffort | null;

/** Choices for a session that the cloud hasn't confirmed, or the time of its last confirmation. */
interface ThinkingEffortRevision {
  /**
   * What to return to when the latest save fails.
   */
  confirmedEffort: Choice;
  optimisticEffort: Choice;
  /**
   * Grows with each choice, so that a save can tell whether a newer one followed.
   */
  latestRevision: number;
  pendingCount: number;
  /** The session was removed from the page. */
  removed: boolean;
  /** The latest write. The next one waits for it, so that they arrive in order. */
  tail: Promise<void>;
  /**
   * Epoch milliseconds; cloud records older than this are outdated.
   */
  confirmedServerUpdatedAt?: number;
}

const thinkingEffortRevisions = new Map<string, ThinkingEffortRevision>();

export function thinkingEffortActions(store: ProjectStoreApi): ThinkingEffortActions {
  const { getState: get, setState: set } = store;
  const shownEffort = (projectId: string): Choice =>
    get().getProjectThinkingEffortOverride(projectId) ?? null;

  /** Returns the session if this store has it. */
  function show(
    projectId: string,
    thinkingEffort: Choice,
    spaceId: string | undefined,
  ): ProjectRuntime | undefined {
    if (thinkingEffortRevisions.get(projectId)?.removed) return undefined;
    const project = get().projects[projectId];
    if (project && (!spaceId || project.spaceId === spaceId)) {
      const metadata = { ...project.metadata, thinkingEffort };
      const changed = changeProject(store, project, { metadata });
      syncProjectMeta(changed);
      return changed;
    }
    // The shared list can still be updated when this store doesn't hold the session.
    if (spaceId && metaOf(projectId)?.spaceId === spaceId) {
      spaceStore.getState().updateProjectMeta(projectId, { metadata: { thinkingEffort } });
    }
    return undefined;
  }

  async function save(
    projectId: string,
    spaceId: string,
    effort: Choice,
    entry: ThinkingEffortRevision,
    revision: number,
  ): Promise<void> {
    // The user has signed out since.
    const isForgotten = () => thinkingEffortRevisions.get(projectId) !== entry;
    const isLatest = () => entry.latestRevision === revision;
    if (isForgotten()) return;
    try {
      const saved = await saveProjectMetadata(spaceId, projectId, { thinkingEffort: effort });
      if (isForgotten()) return;
      entry.confirmedServerUpdatedAt =
        stepTimestampMs(saved.updated_at) ?? entry.confirmedServerUpdatedAt;
      entry.confirmedEffort = effort;
      // With `high` and then `max` chosen, the answer for `high` updates the confirmed value but
      // leaves `max` on show.
      if (isLatest()) {
        entry.optimisticEffort = effort;
        if (shownEffort(projectId) !== effort) show(projectId, effort, spaceId);
      }
    } catch (error) {
      console.warn(`Failed to persist thinking effort for project ${projectId}:`, error);
      if (isForgotten()) return;
      if (isLatest()) {
        const shown = shownEffort(projectId);
        // Keep a value that came from elsewhere.
        if (shown !== effort && !entry.removed) entry.confirmedEffort = shown;
        entry.optimisticEffort = entry.confirmedEffort;
        // If the save of `max` then fails, the page goes back to `high`.
        if (shown === effort) show(projectId, entry.confirmedEffort, spaceId);
      }
    }
    entry.pendingCount -= 1;
    // The confirmed time is kept after the last save, to reject lists that were requested earlier.
    const isOfUse = !entry.removed && entry.confirmedServerUpdatedAt !== undefined;
    if (entry.pendingCount === 0 && !isOfUse) thinkingEffortRevisions.delete(projectId);
  }

  return {
    setProjectThinkingEffort(projectId, effort) {
      const project = findProject(store, projectId, ' for setting thinking effort');
      if (!project) return;
      const previous = shownEffort(projectId);
      const next = effort ? normalizeThinkingEffort(effort) : null;
      if (previous === next) return;

      const known = thinkingEffortRevisions.get(projectId);
      // `show` ignores removed sessions, so the mark must go first. A shown value other than the
      // last choice came from elsewhere and becomes the one to return to.
      if (known?.removed) known.removed = false;
      else if (known && known.optimisticEffort !== previous) known.confirmedEffort = previous;
      const listedSpaceId = project.spaceId ?? metaOf(projectId)?.spaceId;
      const spaceId = show(projectId, next, listedSpaceId)?.spaceId ?? listedSpaceId;
      // Without a space there is nowhere to save, so the choice stays on this page.
      if (!spaceId) return;

      const entry = known ?? {
        confirmedEffort: previous,
        optimisticEffort: previous,
        latestRevision: 0,
        pendingCount: 0,
        removed: false,
        tail: Promise.resolve(),
      };
      thinkingEffortRevisions.set(projectId, entry);
      entry.optimisticEffort = next;
      entry.latestRevision += 1;
      entry.pendingCount += 1;
      const revision = entry.latestRevision;
      // `save` catches a failed request, so the next one in the chain still runs.
      entry.tail = entry.tail.then(() => save(projectId, spaceId, next, entry, revision));
    },

    getProjectThinkingEffortOverride(projectId) {
      if (!projectId) return undefined;
      const here = get().projects[projectId]?.metadata.thinkingEffort;
      // `undefined` means that the session holds no value and the listed one counts; `null` is a
      // choice of the default and stops the search.
      const effort = here === undefined ? metaOf(projectId)?.metadata?.thinkingEffort : here;
      return effort === null || effort === undefined ? undefined : normalizeThinkingEffort(effort);
    },
    setComposerThinkingEffort(effort) {
      const composerThinkingEffort = effort ? normalizeThinkingEffort(effort) : undefined;
      if (get().composerThinkingEffort !== composerThinkingEffort) set({ composerThinkingEffort });
    },
  };
}

/**
 * Adds choices that the cloud's records don't contain yet, so that a list requested before a choice doesn't
 * undo it. Also returns the ids of the records that changed.
 */
export function keepNewerEfforts(records: CloudProject[]): {
  records: CloudProject[];
  changedIds: string[];
} {
  const changedIds: string[] = [];
  const kept = records.map((record) => {
    const entry = thinkingEffortRevisions.get(record.id);
    if (!entry || acceptServerRecord(entry, record)) return record;
    changedIds.push(record.id);
    const metadata = { ...record.metadata, thinkingEffort: entry.optimisticEffort };
    return { ...record, metadata };
  });
  return { records: kept, changedIds };
}

/** Whether the cloud's record is up to date. */
function acceptServerRecord(entry: ThinkingEffortRevision, record: CloudProject): boolean {
  // A session that the cloud lists is no longer treated as removed.
  entry.removed = false;
  const effort = record.metadata?.thinkingEffort;
  const updatedAt = stepTimestampMs(record.updated_at);
  const known = entry.confirmedServerUpdatedAt;
  // With a known time of 2000, a record of 1999 or without a time is refused; one of 2000 is
  // accepted.
  if (known !== undefined && (updatedAt === undefined || updatedAt < known)) return false;

  entry.confirmedEffort =
    effort === null || effort === undefined ? null : normalizeThinkingEffort(effort);
  entry.confirmedServerUpdatedAt = updatedAt ?? known;
  // Writes under way still outrank the record, whose effort is now just the value to return to.
  if (entry.pendingCount > 0) return false;
  thinkingEffortRevisions.delete(record.id);
  return true;
}

/** Makes answers that are still on their way have no effect. */
export function forgetEffortOfRemoved(projectId: string): void {
  const entry = thinkingEffortRevisions.get(projectId);
  if (!entry) return;
  // A pending entry stays so that `takeUpEffort` can restore its choice; its queued writes are
  // still sent.
  entry.removed = true;
  if (entry.pendingCount === 0) thinkingEffortRevisions.delete(projectId);
}

/** For a session that returns while a choice for it is still being saved. */
export function takeUpEffort(projectId: string): { thinkingEffort?: Choice } {
  const entry = thinkingEffortRevisions.get(projectId);
  if (!entry?.removed) return {};
  entry.removed = false;
  return { thinkingEffort: entry.optimisticEffort };
}

export function forgetAllEfforts(): void {
  // Saves still queued find their entry gone and send nothing; answers to those already sent are
  // ignored.
  thinkingEffortRevisions.clear();
}
