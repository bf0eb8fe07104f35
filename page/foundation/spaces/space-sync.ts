import type { CloudProject, GroupedHistoryProject } from '#api/cloud.ts';
import { inParallel } from '#api/in-parallel.ts';
import { getAuthStore, noticeLeaving } from '../account/auth-store.ts';
import { currentUser } from '../account/current-user.ts';
import { inTurn } from '../in-turn.ts';
import { waitForBackendReadiness } from '../installation/installation-store.ts';
import { answerInTime } from '../requests/answer-in-time.ts';
import { isLocalBackendAvailable } from '../requests/connection.ts';
import { GrowingPause } from '../requests/growing-pause.ts';
import { once } from '../requests/once.ts';
import { isNotFound } from '../requests/service-response.ts';
import { fetchGroupedHistoryProjects } from './grouped-history.ts';
import { applyHistoryDisplayNames } from './history-names.ts';
import { isDisposablePlaceholderSpace, isPlaceholderSpace } from './listed-spaces.ts';
import { runtimeProjects } from './runtime-projects.ts';
import { pruneProjects } from './saved-spaces.ts';
import { isLegacySpace } from './space-kinds.ts';
import { DEFAULT_SPACE_NAME } from './space-names.ts';
import { type ProjectMeta, type Space, toProjectMeta } from './space-records.ts';
import {
  isLocalLegacySpaceId,
  type SpaceState,
  shouldSyncProjects,
  upsertProjectMetas,
  upsertSpaces,
  userKeyFor,
  withoutSpaces,
  withSpaces,
} from './space-state.ts';
import {
  proxyCreateSpace,
  proxyEnsureLegacySpace,
  proxyFetchSpaceProjects,
  proxyFetchSpaces,
} from './spaces-api.ts';
import { spaceHasVisibleProjects } from './visible-projects.ts';
import { reconcileWorkspaceBindings } from './workspace-binding.ts';

const PROJECT_SYNC_CONCURRENCY = 2;
/** Somebody may be typing their first message in a younger one, on another computer. */
const ABANDONED_AFTER_MS = 24 * 60 * 60_000;
const RECONCILE_RETRY_MS = 500;

export interface SpaceAccess {
  get(): SpaceState;
  change(update: (state: SpaceState) => SpaceState): void;
}

export interface SpaceSync {
  /** Replaces the Spaces with those that the cloud has for this user. Never fails. */
  hydrateFromServer(userId?: number | null): Promise<void>;
  /** Replaces a Space's sessions with those that the cloud has. Never fails. */
  syncProjectsFromServer(spaceId: string, history?: GroupedHistoryProject[]): Promise<void>;
  /** For changes made elsewhere, which a list that was already requested may lack. */
  syncProjectsAnew(spaceId: string): Promise<void>;
  /** Syncs those of these Spaces that are due. Asks for the history of all unless it is given. */
  syncProjectsForSpaces(spaceIds: string[], history?: GroupedHistoryProject[]): Promise<void>;
  /** Deletes Spaces that the page created by itself and that never had a session. */
  cleanupInactiveEmptySpacesOnServer(): Promise<void>;
}

export function currentUserKey(): string {
  return userKeyFor(getAuthStore().user_id);
}

export function createSpaceSync(
  { get, change }: SpaceAccess,
  deleteSpaceOnServer: (spaceId: string) => Promise<void>,
): SpaceSync {
  const hydrations = new Map<string, Promise<void>>();
  const projectSyncs = new Map<string, Promise<void>>();
  let reconcileFailures = 0;
  const retryPause = new GrowingPause(2000, 60_000);

  /** The cloud will be back. By then another user may have signed in, whose Spaces are loaded anyway. */
  function tryAgain(load: () => Promise<void>): void {
    const hasLeft = noticeLeaving();
    setTimeout(() => {
      if (!hasLeft()) void load();
    }, retryPause.next());
  }

  async function hydrate(userKey: string): Promise<void> {
    const hasLeft = noticeLeaving();
    const before = get().spaces;
    const listed = await listSpacesOf(userKey);
    if (hasLeft()) return;
    const isUsed = await Promise.all(listed.map(isWorthListing));
    const spaces = listed.filter((_, index) => isUsed[index]);
    if (hasLeft()) return;
    if (!withNewer(spaces, before, get().spaces).some(({ status }) => status === 'active')) {
      const space = await inTurn('quelix:first-space', () => ensureFirstSpace(userKey));
      if (hasLeft()) return;
      spaces.push(space);
    }
    change((state) => withSpaces(state, withNewer(spaces, before, state.spaces)));

    void reconcileBindings(hasLeft);
    runtimeProjects()?.cleanupAutoCreatedEmptyProjects();
    change(pruneProjects);
    const legacySpace = spaces.find(isLegacySpace);
    if (legacySpace) moveRuntimeProjectsToSpace(legacySpace.id);
    // The user can begin before the sessions are there.
    void loadSessions(hasLeft);
  }

  /** Those of the active Space, and those that decide which Spaces are listed. */
  async function loadSessions(hasLeft: () => boolean): Promise<void> {
    const { activeSpaceId, spaces, projectsBySpaceId } = get();
    const undecided = Object.values(spaces).filter(
      (space) =>
        space.id !== activeSpaceId &&
        isPlaceholderSpace(space) &&
        !spaceHasVisibleProjects(projectsBySpaceId, space.id),
    );
    await Promise.all([
      activeSpaceId && isDue(activeSpaceId) && syncProjectsFromServer(activeSpaceId),
      sync.syncProjectsForSpaces(undecided.map(({ id }) => id)),
    ]);
    if (!hasLeft()) await cleanupInactiveEmptySpacesOnServer();
  }

  /** Runs in the background and never fails: the backend works without the Spaces' folders too. */
  async function reconcileBindings(hasLeft: () => boolean): Promise<void> {
    await waitForBackendReadiness();
    const reconcile = async () => {
      const user = currentUser();
      if (!user || !isLocalBackendAvailable() || hasLeft()) return;
      const kept = Object.values(get().spaces).filter(
        (space) => space.status !== 'archived' && !isLegacySpace(space),
      );
      const ids = kept.map(({ id }) => id);
      await reconcileWorkspaceBindings(user, ids);
    };
    try {
      await reconcile().catch(async () => {
        await new Promise((resolve) => setTimeout(resolve, RECONCILE_RETRY_MS));
        await reconcile();
      });
    } catch (error) {
      reconcileFailures += 1;
      console.warn(
        `[spaceStore] Failed to reconcile workspace bindings (${reconcileFailures} so far):`,
        error,
      );
    }
  }

  function isDue(spaceId: string): boolean {
    return isLocalLegacySpaceId(spaceId) || shouldSyncProjects(get(), spaceId);
  }

  async function syncProjects(spaceId: string, given?: GroupedHistoryProject[]): Promise<void> {
    const hasLeft = noticeLeaving();
    try {
      const id = await ensureCloudSpaceId({ get, change }, spaceId);
      const before = get().projectsBySpaceId[id] ?? {};
      const [projects, history] = await Promise.all([
        proxyFetchSpaceProjects(id),
        given ??
          fetchGroupedHistoryProjects({ includeTasks: false, spaceId: id }).catch(() => undefined),
      ]);
      if (hasLeft()) return;
      storeProjects(id, projects, before, history ?? []);
      // Without the history, the state of the sessions is unknown.
      if (history === undefined) tryAgain(() => syncProjectsFromServer(spaceId));
      else retryPause.reset();
    } catch (error) {
      // Another user has signed in, for whom this doesn't matter.
      if (hasLeft()) return;
      console.warn(`[spaceStore] Failed to sync projects for Space ${spaceId}:`, error);
      if (get().spaces[spaceId]) tryAgain(() => syncProjectsFromServer(spaceId));
    }
  }

  function storeProjects(
    spaceId: string,
    listed: CloudProject[],
    before: Record<string, ProjectMeta>,
    history: GroupedHistoryProject[] = [],
  ): void {
    const { spaces, projectsBySpaceId } = get();
    // Deleted in the meantime.
    if (!spaces[spaceId]) return;
    const now = projectsBySpaceId[spaceId] ?? {};
    const ofSpace = history.filter(
      ({ space_id, tasks }) =>
        space_id === spaceId || tasks?.some((task) => task.space_id === spaceId),
    );
    const projects = applyHistoryDisplayNames(
      listed.filter(({ id, status }) => status !== 'archived' && !isGone(id, before, now)),
      ofSpace,
    );
    const metas = withNewer(projects.map(toProjectMeta), before, now);
    change((state) =>
      upsertProjectMetas(state, metas, { syncedSpaceId: spaceId, replaceSpace: true }),
    );
    // What was changed while the cloud answered is newer there too.
    const current = projects.filter(({ id }) => now[id] === before[id]);
    runtimeProjects()?.upsertProjectsFromServer(current);
    runtimeProjects()?.showHistoryStatus(ofSpace);
  }

  function syncProjectsFromServer(
    spaceId: string,
    history?: GroupedHistoryProject[],
  ): Promise<void> {
    return once(projectSyncs, syncKey(spaceId), () => syncProjects(spaceId, history));
  }

  /** Another user's request must not serve this one. */
  const syncKey = (spaceId: string) => `${getAuthStore().sessionNumber}/${spaceId}`;

  async function cleanupInactiveEmptySpacesOnServer(): Promise<void> {
    const hasLeft = noticeLeaving();
    const isDisposable = (spaceId: string) => {
      const { spaces, activeSpaceId, projectsBySpaceId } = get();
      const space = spaces[spaceId];
      return (
        !hasLeft() &&
        spaceId !== activeSpaceId &&
        !!space &&
        Date.now() - space.updatedAt > ABANDONED_AFTER_MS &&
        isDisposablePlaceholderSpace(space, projectsBySpaceId)
      );
    };
    for (const spaceId of Object.keys(get().spaces).filter(isDisposable)) {
      try {
        const before = get().projectsBySpaceId[spaceId] ?? {};
        const projects = await proxyFetchSpaceProjects(spaceId);
        // The user may have named or entered it while the cloud answered.
        if (!isDisposable(spaceId)) continue;
        // Archived sessions belong to the user too.
        if (projects.length > 0) storeProjects(spaceId, projects, before);
        else await deleteSpaceOnServer(spaceId);
      } catch (error) {
        if (isNotFound(error)) {
          change((state) => withoutSpaces(state, [spaceId]));
          continue;
        }
        console.warn(`[spaceStore] Failed to clean up empty placeholder Space ${spaceId}:`, error);
      }
    }
  }

  const sync: SpaceSync = {
    hydrateFromServer(userId = getAuthStore().user_id) {
      const userKey = userKeyFor(userId);
      return once(hydrations, `${userKey}/${getAuthStore().sessionNumber}`, () =>
        answerInTime(hydrate(userKey)).catch((error) => {
          console.warn('[spaceStore] Failed to load the Spaces:', error);
          // Without any Space the user is asked to try again.
          if (get().activeSpaceId) tryAgain(() => sync.hydrateFromServer(userId));
        }),
      );
    },
    syncProjectsFromServer,
    async syncProjectsAnew(spaceId) {
      await projectSyncs.get(syncKey(spaceId));
      await syncProjectsFromServer(spaceId);
    },
    async syncProjectsForSpaces(spaceIds, given) {
      const due = [...new Set(spaceIds)].filter(isDue);
      if (due.length === 0) return;
      const history =
        given ??
        (await fetchGroupedHistoryProjects({ includeTasks: false }).catch((error) => {
          console.warn('[spaceStore] Failed to fetch shared history project metadata:', error);
          return undefined;
        }));
      await inParallel(due, PROJECT_SYNC_CONCURRENCY, async (id) => {
        // Another caller may have synced it meanwhile. Without an answer, each asks for its own history.
        if (isDue(id)) await syncProjectsFromServer(id, history === null ? [] : history);
      });
    },
    cleanupInactiveEmptySpacesOnServer,
  };
  return sync;
}

async function listSpacesOf(userKey: string): Promise<Space[]> {
  const spaces = await proxyFetchSpaces();
  return spaces.filter(({ userId }) => userId == null || String(userId) === userKey);
}

/** All open tabs find out at once that a new user has no Space. */
async function ensureFirstSpace(userKey: string): Promise<Space> {
  const listed = await listSpacesOf(userKey);
  const first = listed.find((space) => space.status === 'active' && !isLegacySpace(space));
  return (
    first ??
    proxyCreateSpace({
      name: DEFAULT_SPACE_NAME,
      source_type: 'blank',
      metadata: { createdFrom: 'initial_hydrate', autoCreatedPlaceholder: true },
    })
  );
}

/** A legacy Space is listed only while it has a session. */
async function isWorthListing(space: Space): Promise<boolean> {
  if (!isLegacySpace(space)) return true;
  if (space.status !== 'active') return false;
  try {
    const projects = await proxyFetchSpaceProjects(space.id);
    return projects.some(({ status }) => status !== 'archived');
  } catch (error) {
    console.warn(`[spaceStore] Failed to load the projects of Space ${space.id}:`, error);
    return true;
  }
}

/** Returns the cloud's id of a Space, creating it there if only this page knows it. */
async function ensureCloudSpaceId({ get, change }: SpaceAccess, spaceId: string): Promise<string> {
  if (!isLocalLegacySpaceId(spaceId)) return spaceId;
  const hasLeft = noticeLeaving();
  const space = await proxyEnsureLegacySpace();
  if (hasLeft()) throw new Error('Another user has signed in');
  const { activeSpaceId } = get();
  // Syncing a list of Spaces must not take the user out of the current one.
  const becomesActive = !activeSpaceId || activeSpaceId === spaceId;
  change((state) => upsertSpaces(state, [space]));
  // Before the Space becomes active, which closes a session that isn't in it.
  moveRuntimeProjectsToSpace(space.id);
  if (becomesActive) change((state) => ({ ...state, activeSpaceId: space.id }));
  if (space.id !== spaceId) change((state) => withoutSpaces(state, [spaceId]));
  return space.id;
}

/** Moves the sessions that aren't in any of the cloud's Spaces. */
function moveRuntimeProjectsToSpace(toId: string): void {
  const projects = runtimeProjects();
  for (const { id, spaceId } of projects?.listProjects() ?? []) {
    if (spaceId === toId || (spaceId && !isLocalLegacySpaceId(spaceId))) continue;
    projects?.setProjectSpace(id, toId);
  }
}

/** Keeps what was added, removed or changed here during a request: it is newer than the answer. */
function withNewer<Item extends { id: string }>(
  answer: Item[],
  before: Record<string, Item>,
  now: Record<string, Item>,
): Item[] {
  const newer = Object.values(now).filter((item) => before[item.id] !== item);
  const newerIds = new Set(newer.map(({ id }) => id));
  const rest = answer.filter(({ id }) => !newerIds.has(id) && !isGone(id, before, now));
  return [...rest, ...newer];
}

function isGone(id: string, before: object, now: object): boolean {
  return id in before && !(id in now);
}
