import type { CloudProject } from '#api/cloud.ts';
import { spaceStore } from '#page/foundation/spaces/space-store.ts';
import { normalizeThinkingEffort, type ThinkingEffort } from '../models/thinking-effort.ts';
import { metaOf, saveProjectMetadata } from './project-model.ts';
import {
  changeProject,
  findProject,
  type ProjectStoreApi,
  syncProjectMeta,
  type ThinkingEffortActions,
} from './project-state.ts';
import type { ProjectRuntime } from './project-types.ts';

/** null: no choice, so that the default applies. */
type Choice = ThinkingEffort | null;

/** The choices of one session that the cloud hasn't confirmed, or the time of its last answer. */
interface ThinkingEffortRevision {
  /** What the cloud holds. */
  confirmedEffort: Choice;
  /** What is shown. */
  optimisticEffort: Choice;
  latestRevision: number;
  pendingCount: number;
  /** The session is gone from the page. */
  removed: boolean;
  /** The last write: the next one waits for it, so that they arrive in the user's order. */
  tail: Promise<void>;
  confirmedServerUpdatedAt?: number;
}

const thinkingEffortRevisions = new Map<string, ThinkingEffortRevision>();

export function thinkingEffortActions(store: ProjectStoreApi): ThinkingEffortActions {
  const { getState: get, setState: set } = store;
  const shownEffort = (projectId: string): Choice =>
    get().getProjectThinkingEffortOverride(projectId) ?? null;

  /** Gives the session when it is held here. */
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
    // Of a user who has signed out meanwhile.
    const isForgotten = () => thinkingEffortRevisions.get(projectId) !== entry;
    const isLatest = () => entry.latestRevision === revision;
    if (isForgotten()) return;
    try {
      const saved = await saveProjectMetadata(spaceId, projectId, { thinkingEffort: effort });
      if (isForgotten()) return;
      entry.confirmedServerUpdatedAt =
        parseTime(saved.updated_at) ?? entry.confirmedServerUpdatedAt;
      entry.confirmedEffort = effort;
      if (isLatest()) {
        entry.optimisticEffort = effort;
        if (shownEffort(projectId) !== effort) show(projectId, effort, spaceId);
      }
    } catch (error) {
      console.warn(`Failed to persist thinking effort for project ${projectId}:`, error);
      if (isForgotten()) return;
      if (isLatest()) {
        const shown = shownEffort(projectId);
        // Something else than a choice made here changed it: that stays.
        if (shown !== effort && !entry.removed) entry.confirmedEffort = shown;
        entry.optimisticEffort = entry.confirmedEffort;
        if (shown === effort) show(projectId, entry.confirmedEffort, spaceId);
      }
    }
    entry.pendingCount -= 1;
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
      if (known?.removed) known.removed = false;
      else if (known && known.optimisticEffort !== previous) known.confirmedEffort = previous;
      const listedSpaceId = project.spaceId ?? metaOf(projectId)?.spaceId;
      const spaceId = show(projectId, next, listedSpaceId)?.spaceId ?? listedSpaceId;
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
      entry.tail = entry.tail.then(() => save(projectId, spaceId, next, entry, revision));
    },

    getProjectThinkingEffortOverride(projectId) {
      if (!projectId) return undefined;
      const here = get().projects[projectId]?.metadata.thinkingEffort;
      const effort = here === undefined ? metaOf(projectId)?.metadata?.thinkingEffort : here;
      return effort === null || effort === undefined ? undefined : normalizeThinkingEffort(effort);
    },
    getProjectThinkingEffort: (projectId) =>
      get().getProjectThinkingEffortOverride(projectId) ?? 'medium',
    setComposerThinkingEffort(effort) {
      const composerThinkingEffort = effort ? normalizeThinkingEffort(effort) : undefined;
      if (get().composerThinkingEffort !== composerThinkingEffort) set({ composerThinkingEffort });
    },
  };
}

/**
 * The cloud's records with the choices that they don't know of yet, so that a list asked for before a
 * choice doesn't undo it; and the ids of those that differ from what the cloud sent.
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

/** Whether the cloud's record tells the effort that holds. */
function acceptServerRecord(entry: ThinkingEffortRevision, record: CloudProject): boolean {
  entry.removed = false;
  const effort = record.metadata?.thinkingEffort;
  const updatedAt = parseTime(record.updated_at);
  const known = entry.confirmedServerUpdatedAt;
  if (known !== undefined && (updatedAt === undefined || updatedAt < known)) return false;

  entry.confirmedEffort =
    effort === null || effort === undefined ? null : normalizeThinkingEffort(effort);
  entry.confirmedServerUpdatedAt = updatedAt ?? known;
  if (entry.pendingCount > 0) return false;
  thinkingEffortRevisions.delete(record.id);
  return true;
}

/** Answers that come later change nothing any more. */
export function forgetEffortOfRemoved(projectId: string): void {
  const entry = thinkingEffortRevisions.get(projectId);
  if (!entry) return;
  entry.removed = true;
  if (entry.pendingCount === 0) thinkingEffortRevisions.delete(projectId);
}

/** Of a session that comes back while a choice for it is still being saved. */
export function takeUpEffort(projectId: string): { thinkingEffort?: Choice } {
  const entry = thinkingEffortRevisions.get(projectId);
  if (!entry?.removed) return {};
  entry.removed = false;
  return { thinkingEffort: entry.optimisticEffort };
}

export function forgetAllEfforts(): void {
  thinkingEffortRevisions.clear();
}

function parseTime(text: string | null | undefined): number | undefined {
  const time = Date.parse(text ?? '');
  return Number.isNaN(time) ? undefined : time;
}
