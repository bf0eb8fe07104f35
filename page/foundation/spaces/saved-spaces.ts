import { createJSONStorage, type PersistStorage } from 'zustand/middleware';
import { shallow } from 'zustand/shallow';
import { isRecord } from '#api/json.ts';
import { getApiEnvironmentKey } from '../environment-key.ts';
import { storageOfRecords } from '../kept-text.ts';
import type { Space } from './space-records.ts';
import {
  freshSpaceState,
  indexProjects,
  removeAutoCreatedProjectMetas,
  type SpaceState,
} from './space-state.ts';
import type { ProjectsBySpaceId } from './visible-projects.ts';

/** What survives a restart. Users have such records on their machines, so the names must not change. */
export type SavedSpaces = Omit<SpaceState, 'projectsSyncedAt'>;

export const SAVED_SPACES_VERSION = 3;

/** Accepts a record of any earlier version. */
export function migrateSavedSpaces(saved: unknown): unknown {
  if (!isRecord(saved)) return saved;
  const state = readSavedSpaces(saved);
  const { projectsSyncedAt: _unsaved, ...record } =
    state.storageEnvironmentKey === getApiEnvironmentKey()
      ? pruneProjects(state)
      : freshSpaceState();
  return record;
}

/** Returns the state in which the page starts. A reload brings each tab back to its own view. */
export function startFromSavedSpaces(saved: unknown): SpaceState {
  if (!isRecord(saved)) return freshSpaceState();
  const state = readSavedSpaces({ ...saved, ...readTabView() });
  if (state.storageEnvironmentKey !== getApiEnvironmentKey()) {
    console.warn('[spaceStore] Cleared persisted spaces after API environment changed.');
    return freshSpaceState();
  }
  return pruneProjects(state);
}

/** Logs what it removes. */
export function pruneProjects(state: SpaceState): SpaceState {
  const pruned = removeAutoCreatedProjectMetas(state);
  const removed = countOf(state.projectIdIndex) - countOf(pruned.projectIdIndex);
  if (removed > 0) {
    const entries = removed === 1 ? 'entry' : 'entries';
    console.warn(`[spaceStore] Removed ${removed} auto-created Project metadata ${entries}.`);
  }
  return pruned;
}

function countOf(record: object): number {
  return Object.keys(record).length;
}

/** Leaves out damaged parts, which the cloud still has. */
function readSavedSpaces(saved: Record<string, unknown>): SpaceState {
  const spaces = recordsOf(saved.spaces) as Record<string, Space>;
  const projectsBySpaceId = Object.fromEntries(
    Object.entries(isRecord(saved.projectsBySpaceId) ? saved.projectsBySpaceId : {})
      .filter(([, projects]) => isRecord(projects))
      .map(([spaceId, projects]) => [spaceId, recordsOf(projects)]),
  ) as ProjectsBySpaceId;
  const visited = isRecord(saved.lastVisitedProjectBySpace) ? saved.lastVisitedProjectBySpace : {};
  const { activeSpaceId, storageEnvironmentKey } = saved;
  return {
    storageEnvironmentKey: String(storageEnvironmentKey),
    activeSpaceId:
      typeof activeSpaceId === 'string' && spaces[activeSpaceId] ? activeSpaceId : null,
    spaces,
    lastVisitedProjectBySpace: Object.fromEntries(
      Object.entries(visited).filter(
        (entry): entry is [string, string] => typeof entry[1] === 'string',
      ),
    ),
    projectsBySpaceId,
    projectIdIndex: indexProjects(projectsBySpaceId),
    projectsSyncedAt: {},
  };
}

/** Returns the records that are stored under their own id and have a name. */
function recordsOf(value: unknown): Record<string, unknown> {
  if (!isRecord(value)) return {};
  return Object.fromEntries(
    Object.entries(value).filter(
      ([id, one]) => isRecord(one) && one.id === id && typeof one.name === 'string',
    ),
  );
}

/** What the user was looking at. All tabs save it in the shared record, where the last one wins. */
type TabView = Pick<SavedSpaces, 'activeSpaceId' | 'lastVisitedProjectBySpace'>;

const TAB_VIEW_KEY = 'quelix:tab-view';

function readTabView(): Partial<TabView> {
  try {
    const view: unknown = JSON.parse(sessionStorage.getItem(TAB_VIEW_KEY) ?? '{}');
    return isRecord(view) ? view : {};
  } catch {
    return {};
  }
}

function keepTabView({ activeSpaceId, lastVisitedProjectBySpace }: TabView): void {
  try {
    const view: TabView = { activeSpaceId, lastVisitedProjectBySpace };
    sessionStorage.setItem(TAB_VIEW_KEY, JSON.stringify(view));
  } catch {
    // After a reload, the tab shows what was visited last in any of them.
  }
}

const WRITE_DELAY_MS = 500;

/**
 * Writes with a delay, once for many changes. A running session keeps changing its entry, and each
 * change would otherwise write the record of all Spaces to disk.
 */
export function createSpaceStorage(): PersistStorage<SavedSpaces> | undefined {
  const storage = createJSONStorage<SavedSpaces>(storageOfRecords);
  if (!storage) return undefined;
  let last: SavedSpaces | undefined;
  let waiting: (() => void) | undefined;
  const write = () => {
    globalThis.removeEventListener?.('pagehide', write);
    waiting?.();
    waiting = undefined;
  };
  return {
    ...storage,
    setItem(name, value) {
      if (last && shallow(last, value.state)) return;
      last = value.state;
      if (!waiting) {
        setTimeout(write, WRITE_DELAY_MS);
        globalThis.addEventListener?.('pagehide', write);
      }
      waiting = () => {
        storage.setItem(name, value);
        keepTabView(value.state);
      };
    },
  };
}
