/*
 * Computes each next state of the user's Spaces and their sessions, without changing the state
 * passed in. Spaces enter through `withSpaces` or `upsertSpaces`, sessions through
 * `upsertProjectMetas`, which merges them with what is known and moves them between Spaces.
 * Sessions are stored by Space, and `projectIdIndex` repeats which Space holds each, so whatever
 * changes one must change the other. The small helpers at the end hand back the earlier object
 * when nothing differs, and the rest relies on that. Times come from `Date.now()`, in
 * milliseconds.
 */
import { shallow } from 'zustand/shallow';
import { getApiEnvironmentKey } from '../environment-key.ts';
import { hasScratchFolder, isLegacySpace } from './space-kinds.ts';
import { isPlaceholderProjectName } from './space-names.ts';
import type { ProjectMeta, Space } from './space-records.ts';
import {
  awaitsProjectNames,
  historyDisplayNameOf,
  isAutoCreatedPlaceholderProject,
  type ProjectsBySpaceId,
} from './visible-projects.ts';

/**
 * What the page knows of the user's Spaces. The functions here return the changed state, in
 * which everything unchanged is still the same object: with hundreds of Spaces, only components that
 * show a changed one render again.
 */
export interface SpaceState {
  /** The services that this data came from. */
  storageEnvironmentKey: string;
  activeSpaceId: string | null;
  spaces: Record<string, Space>;
  /**
   * Maps a Space to a session in it. An entry goes when its session is removed by
   * `removeProjectMeta` or its Space is dropped.
   */
  lastVisitedProjectBySpace: Record<string, string>;
  /**
   * An empty record means that the Space is known to have no sessions. A missing one means that
   * nothing is known yet.
   */
  projectsBySpaceId: ProjectsBySpaceId;
  /** The one Space that holds each session. */
  projectIdIndex: Record<string, string>;
  /**
   * When each Space's sessions last came from a sync. Without an entry, a sync is due.
   */
  projectsSyncedAt: Record<string, number>;
}

const LOCAL_USER_KEY = 'local';
/**
 * Has to stand below `LOCAL_USER_KEY`, which it reads while the module loads. The function may
 * come later, as declarations are hoisted.
 */
const LOCAL_LEGACY_SPACE_ID = legacySpaceIdFor(LOCAL_USER_KEY);
const PROJECT_SYNC_MAX_AGE_MS = 5 * 60_000;
/** The cloud soon names a session after what was said in it. */
const PLACEHOLDER_SYNC_MAX_AGE_MS = 10_000;

export function freshSpaceState(): SpaceState {
  return {
    storageEnvironmentKey: getApiEnvironmentKey(),
    activeSpaceId: null,
    spaces: {},
    lastVisitedProjectBySpace: {},
    projectsBySpaceId: {},
    projectIdIndex: {},
    projectsSyncedAt: {},
  };
}

/**
 * Makes ids comparable: 7 and '7' give the same key. Null, undefined and empty text all give
 * 'local', so Spaces from before signing in belong to the user who isn't signed in.
 */
export function userKeyFor(userId: number | string | null | undefined): string {
  return String(userId ?? '') || LOCAL_USER_KEY;
}

export function legacySpaceIdFor(userKey: string): string {
  return `legacy_${userKey}`;
}

/** Whether this page made up the id for a Space that the cloud doesn't know. */
export function isLocalLegacySpaceId(spaceId: string): boolean {
  // Must match the prefix that `legacySpaceIdFor` writes.
  return spaceId.startsWith('legacy_');
}

/**
 * Drops the Spaces of other users, and through `withSpaces` their sessions, sync times and last
 * visits too.
 */
export function resetForUser(state: SpaceState, userId: number | string | null): SpaceState {
  const userKey = userKeyFor(userId);
  const own = Object.values(state.spaces).filter((space) => userKeyFor(space.userId) === userKey);
  return { ...withSpaces(state, own), storageEnvironmentKey: getApiEnvironmentKey() };
}

/** Replaces all Spaces with these. The sessions of the others go with them. */
export function withSpaces(state: SpaceState, list: Space[]): SpaceState {
  const spaces = byId(state, list);
  // The local legacy Space isn't kept just because it was active. It can still be picked if it
  // comes out best.
  const activeSpaceId = pickActiveSpaceId(spaces, state.activeSpaceId, LOCAL_LEGACY_SPACE_ID);
  return { ...keepOnlySpaces(state, spaces), activeSpaceId };
}

/**
 * Unlike `withSpaces`, this leaves the active Space alone unless it is among those removed.
 */
export function withoutSpaces(state: SpaceState, spaceIds: string[]): SpaceState {
  if (spaceIds.length === 0) return state;
  const { activeSpaceId } = state;
  const spaces = Object.fromEntries(
    Object.entries(state.spaces).filter(([id]) => !spaceIds.includes(id)),
  );
  return {
    ...keepOnlySpaces(state, spaces),
    activeSpaceId:
      activeSpaceId && !spaces[activeSpaceId] ? pickActiveSpaceId(spaces) : activeSpaceId,
  };
}

function keepOnlySpaces(state: SpaceState, spaces: Record<string, Space>): SpaceState {
  // Goes first, because the index and the last visits below are worked out from the sessions that
  // remain.
  const projectsBySpaceId = filterRecord(state.projectsBySpaceId, (id) => id in spaces);
  return {
    ...state,
    spaces: keepIfShallowEqual(state.spaces, spaces),
    projectsBySpaceId,
    projectIdIndex: keepIfShallowEqual(state.projectIdIndex, indexProjects(projectsBySpaceId)),
    projectsSyncedAt: filterRecord(state.projectsSyncedAt, (id) => id in spaces),
    lastVisitedProjectBySpace: filterRecord(
      state.lastVisitedProjectBySpace,
      (id, projectId) => projectsBySpaceId[id]?.[projectId] !== undefined,
    ),
  };
}

/** Prefers the current one, then whichever was last in use, and legacy Spaces last. */
export function pickActiveSpaceId(
  spaces: Record<string, Space>,
  currentId?: string | null,
  excludedId?: string,
): string | null {
  // The exclusion applies only to keeping the current Space, not to the choice below.
  const current = currentId && currentId !== excludedId ? spaces[currentId] : undefined;
  if (current?.status === 'active') return current.id;
  // The filter makes a new array, so sorting in place leaves the caller's Spaces alone. False
  // counts as 0 and true as 1, so legacy Spaces sort behind, and `updatedAt` decides only within
  // each group.
  const [best] = Object.values(spaces)
    .filter(({ status }) => status === 'active')
    .sort(
      (a, b) => Number(isLegacySpace(a)) - Number(isLegacySpace(b)) || b.updatedAt - a.updatedAt,
    );
  return best?.id ?? null;
}

/**
 * Adds or replaces Spaces and removes none. The active Space stays as it is.
 */
export function upsertSpaces(state: SpaceState, list: Space[]): SpaceState {
  const spaces = { ...state.spaces, ...byId(state, list) };
  return { ...state, spaces: keepIfShallowEqual(state.spaces, spaces) };
}

function byId({ spaces }: SpaceState, list: Space[]): Record<string, Space> {
  return Object.fromEntries(
    list.map((space) => {
      // The scratch folder is put back before comparing. Otherwise an answer without it would make
      // an unchanged Space look changed.
      const earlier = spaces[space.id];
      return [space.id, keepIfEqual(earlier, withScratchFolder(space, earlier))];
    }),
  );
}

/** Only this computer knows the folder of a blank Space, so it is missing in the cloud's answers. */
function withScratchFolder(space: Space, earlier: Space | undefined): Space {
  if (space.rootPath || !earlier || !hasScratchFolder(earlier)) return space;
  // Both values must be carried over: without `localWorkspaceSource`, the next answer would no
  // longer find a scratch folder here, and the path would be lost.
  const { localWorkspaceRoot, localWorkspaceSource } = earlier.metadata ?? {};
  const metadata = { ...space.metadata, localWorkspaceRoot, localWorkspaceSource };
  return { ...space, rootPath: earlier.rootPath, metadata };
}

/**
 * Without `syncedSpaceId` the other two have no effect: nothing is removed and no time is noted.
 */
export interface ProjectSync {
  syncedSpaceId?: string;
  /** Removes the synced Space's other sessions. */
  replaceSpace?: boolean;
  syncedAt?: number;
}

/**
 * Reads from `before` and writes to copies in `changed`, so the order of the sessions given
 * doesn't affect what each is merged with. Moves are collected and applied to the index at the
 * end.
 */
export function upsertProjectMetas(
  state: SpaceState,
  metas: ProjectMeta[],
  { syncedSpaceId, replaceSpace, syncedAt = Date.now() }: ProjectSync = {},
): SpaceState {
  const { projectsBySpaceId: before, projectIdIndex: holders } = state;
  // Called again and again for a running session, so only what changes is copied.
  const changed: ProjectsBySpaceId = {};
  // Copies a Space's record on first use and returns that copy afterwards. Calling it marks the
  // Space as changed, so call it only to write.
  const projectsOf = (spaceId: string) => {
    changed[spaceId] ??= { ...before[spaceId] };
    return changed[spaceId];
  };
  // A null Space means that the session is gone.
  const moves: [projectId: string, spaceId: string | null][] = [];

  // Also without any session, the Space is known from now on.
  if (syncedSpaceId && !before[syncedSpaceId]) projectsOf(syncedSpaceId);
  if (syncedSpaceId && replaceSpace) {
    // Counts every session given, whichever Space it names. One that has moved elsewhere is kept
    // here, and the loop below takes it out of its old Space.
    const given = new Set(metas.map(({ id }) => id));
    for (const id of Object.keys(before[syncedSpaceId] ?? {})) {
      if (given.has(id)) continue;
      delete projectsOf(syncedSpaceId)[id];
      moves.push([id, null]);
    }
  }
  for (const meta of metas) {
    const { id, spaceId } = meta;
    const holder = holders[id];
    // Looks in the Space that holds the session now, so one that moves keeps its earlier name and
    // metadata.
    const earlier = before[holder ?? spaceId]?.[id];
    const merged = keepIfEqual(earlier, mergeMeta(earlier, meta));
    // A move changes `spaceId`, so the merged session differs and is written to its new Space
    // before it leaves the old one.
    if (merged !== earlier) projectsOf(spaceId)[id] = merged;
    if (holder === spaceId) continue;
    if (holder) delete projectsOf(holder)[id];
    moves.push([id, spaceId]);
  }

  return {
    ...state,
    projectsBySpaceId: Object.keys(changed).length > 0 ? { ...before, ...changed } : before,
    projectIdIndex: moves.length > 0 ? applyMoves(holders, moves) : holders,
    projectsSyncedAt: syncedSpaceId
      ? { ...state.projectsSyncedAt, [syncedSpaceId]: syncedAt }
      : state.projectsSyncedAt,
  };
}

function applyMoves(
  holders: Record<string, string>,
  moves: [projectId: string, spaceId: string | null][],
): Record<string, string> {
  const index = { ...holders };
  for (const [projectId, spaceId] of moves) {
    if (spaceId) index[projectId] = spaceId;
    else delete index[projectId];
  }
  return index;
}

/**
 * Incoming fields win, even undefined ones, except that metadata is merged key by key. A
 * placeholder name never replaces a real one: 'Report' stays when 'New Project' arrives. With no
 * real name known, the name from the history is used if there is one.
 */
function mergeMeta(earlier: ProjectMeta | undefined, meta: ProjectMeta): ProjectMeta {
  const merged = {
    ...earlier,
    ...meta,
    metadata: meta.metadata ? { ...earlier?.metadata, ...meta.metadata } : earlier?.metadata,
  };
  if (!isPlaceholderProjectName(meta.name, meta.id)) return merged;
  const keepsName = earlier && !isPlaceholderProjectName(earlier.name, meta.id);
  return { ...merged, name: keepsName ? earlier.name : historyDisplayNameOf(meta) || meta.name };
}

/**
 * An id that isn't in the index gives back the same state.
 */
export function removeProjectMeta(state: SpaceState, projectId: string): SpaceState {
  const spaceId = state.projectIdIndex[projectId];
  if (!spaceId) return state;
  return {
    ...filterProjects(state, ({ id }) => id !== projectId),
    lastVisitedProjectBySpace: filterRecord(
      state.lastVisitedProjectBySpace,
      (id, visited) => id !== spaceId || visited !== projectId,
    ),
  };
}

export function removeAutoCreatedProjectMetas(state: SpaceState): SpaceState {
  return filterProjects(state, (project) => !isAutoCreatedPlaceholderProject(project));
}

function filterProjects(state: SpaceState, isKept: (project: ProjectMeta) => boolean): SpaceState {
  const projectsBySpaceId = Object.fromEntries(
    Object.entries(state.projectsBySpaceId).flatMap(([spaceId, before]) => {
      const projects = filterRecord(before, (_, project) => isKept(project));
      // Comparing with `before` tells a Space that has just lost its last session from one that
      // was empty already. After a sync the empty record stays, since it is known to be complete.
      const isLast = projects !== before && Object.keys(projects).length === 0;
      // The cloud may have others of a Space that wasn't synced.
      return isLast && !state.projectsSyncedAt[spaceId] ? [] : [[spaceId, projects]];
    }),
  );
  // `Object.fromEntries` made a new object even if no session went, so this gives back the old
  // state when each Space's record is the same.
  if (shallow(projectsBySpaceId, state.projectsBySpaceId)) return state;
  return { ...state, projectsBySpaceId, projectIdIndex: indexProjects(projectsBySpaceId) };
}

export function shouldSyncProjects(
  { projectsBySpaceId, projectsSyncedAt }: SpaceState,
  spaceId: string,
  maxAgeMs = PROJECT_SYNC_MAX_AGE_MS,
): boolean {
  const syncedAt = projectsSyncedAt[spaceId];
  if (!syncedAt) return true;
  // While a session waits for its name, the short limit applies and `maxAgeMs` is ignored.
  const limit = awaitsProjectNames(projectsBySpaceId, spaceId)
    ? PLACEHOLDER_SYNC_MAX_AGE_MS
    : maxAgeMs;
  return Date.now() - syncedAt > limit;
}

/**
 * Turns the sessions by Space around. Were an id in two Spaces, the later one would win.
 */
export function indexProjects(projectsBySpaceId: ProjectsBySpaceId): Record<string, string> {
  return Object.fromEntries(
    Object.entries(projectsBySpaceId).flatMap(([spaceId, projects]) =>
      Object.keys(projects).map((projectId) => [projectId, spaceId]),
    ),
  );
}

/**
 * Returns the record itself when every entry is kept, which lets callers test for a change with
 * `!==`.
 */
function filterRecord<Value>(
  record: Record<string, Value>,
  isKept: (key: string, value: Value) => boolean,
): Record<string, Value> {
  const entries = Object.entries(record);
  const kept = entries.filter(([key, value]) => isKept(key, value));
  return kept.length === entries.length ? record : Object.fromEntries(kept);
}

/**
 * Compares one level deep, which is enough when the values are strings or objects that were
 * themselves kept.
 */
function keepIfShallowEqual<Value extends object>(before: Value | undefined, after: Value): Value {
  return before && shallow(before, after) ? before : after;
}

/**
 * Compares whole contents as JSON, so undefined and absent fields count as equal, but another
 * order of keys counts as a change. `mergeMeta` spreads the earlier session first, which keeps its
 * order.
 */
function keepIfEqual<Value>(before: Value | undefined, after: Value): Value {
  return before && JSON.stringify(before) === JSON.stringify(after) ? before : after;
}
