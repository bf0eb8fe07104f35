/*
 * Holds the Spaces and sessions of the page, with the active Space and the session last visited in
 * each, and saves them through zustand's persist. Local changes run through the functions of
 * space-state. Creating, updating or deleting on the server asks the cloud first, then changes
 * this store and passes the change on with shareChange. Loading and syncing come from
 * createSpaceSync, which works on the same state and gets deleteSpaceOnServer for its cleanup. An
 * answer that arrives after the user has changed must not be stored.
 */
import { useStore } from 'zustand';
import { persist } from 'zustand/middleware';
import { createStore } from 'zustand/vanilla';
import type { SpaceChange } from '#api/cloud.ts';
import { getAuthStore } from '../account/auth-store.ts';
import { currentUser } from '../account/current-user.ts';
import { isNotFound } from '../requests/service-response.ts';
import { getPageTabStore } from '../tabs/page-tab-store.ts';
import { deleteWorkspace } from './deleted-workspaces.ts';
import { inExistingSpace } from './existing-space.ts';
import {
  createSpaceStorage,
  migrateSavedSpaces,
  SAVED_SPACES_VERSION,
  type SavedSpaces,
  startFromSavedSpaces,
} from './saved-spaces.ts';
import { shareChange } from './shared-changes.ts';
import { type ProjectMeta, SPACE_SCHEMA_VERSION, type Space } from './space-records.ts';
import {
  freshSpaceState,
  isLocalLegacySpaceId,
  legacySpaceIdFor,
  type ProjectSync,
  removeProjectMeta,
  resetForUser,
  type SpaceState,
  shouldSyncProjects,
  upsertProjectMetas,
  upsertSpaces,
  userKeyFor,
  withoutSpaces,
} from './space-state.ts';
import { createSpaceSync, currentUserKey, type SpaceSync } from './space-sync.ts';
import { proxyCreateSpace, proxyDeleteSpace, proxyUpdateSpace } from './spaces-api.ts';
import { listVisibleProjects, listVisibleSpaceProjects } from './visible-projects.ts';

/**
 * Leaves out the id, which is fixed, and the times, of which updateSpace sets updatedAt itself.
 */
type SpacePatch = Partial<Omit<Space, 'id' | 'createdAt' | 'updatedAt'>>;

interface NewSpaceInput
  extends Pick<Space, 'name'>,
    Partial<
      Pick<Space, 'id' | 'description' | 'sourceType' | 'rootPath' | 'rootFingerprint' | 'metadata'>
    > {
  /** Whether to open it at once. Default: true. */
  setActive?: boolean;
}

export interface SpaceStore extends SpaceState, SpaceSync {
  /** Forgets everything that doesn't belong to this user, or with null, to any user. */
  resetForUser(userId: number | string | null): void;
  /**
   * Returns the id of the user's local legacy Space and creates it if it is missing. It becomes
   * active only when no other Space is.
   */
  ensureLegacySpace(userId?: number | string | null): string;

  /**
   * Ignores an unknown id with a warning. Sessions that are due are synced in the background.
   */
  setActiveSpace(spaceId: string): void;
  getActiveSpace(): Space | null;
  getSpaceById(spaceId: string | null | undefined): Space | null;
  /** The most recently changed first. */
  getAllSpaces(): Space[];
  /** Without an active id, the active Space stays the same. */
  upsertSpaces(spaces: Space[], activeSpaceId?: string | null): void;
  /** Changes it on this computer only, like the next one. */
  updateSpace(spaceId: string, patch: SpacePatch): void;
  deleteSpace(spaceId: string): void;

  /**
   * Resolves to the id in the cloud's answer, even when that answer was dropped because the user
   * changed.
   */
  createSpaceOnServer(space: NewSpaceInput): Promise<string>;
  updateSpaceOnServer(spaceId: string, patch: SpacePatch): Promise<void>;
  renameSpaceOnServer(spaceId: string, name: string): Promise<void>;
  /**
   * Rejects and keeps the Space here if the cloud fails, unless it reports that the Space doesn't
   * exist.
   */
  deleteSpaceOnServer(spaceId: string): Promise<void>;

  upsertProjectMetas(metas: ProjectMeta[], sync?: ProjectSync): void;
  updateProjectMeta(projectId: string, patch: Partial<ProjectMeta>): void;
  removeProjectMeta(projectId: string): void;
  getProjectMeta(projectId: string | null | undefined): ProjectMeta | null;
  /** The newest first. Without a Space, lists those of all Spaces. */
  getProjectsForSpace(spaceId?: string | null): ProjectMeta[];
  setLastVisitedProject(spaceId: string, projectId: string): void;
  shouldSyncProjects(spaceId: string, maxAgeMs?: number): boolean;
}

export const spaceStore = createStore<SpaceStore>()(
  persist(
    (set, get) => {
      // zustand merges what the update returns into the store, so the methods stay although
      // SpaceState doesn't contain them.
      const change = (update: (state: SpaceState) => SpaceState) => set(update);

      /** Drops the answer if another user has signed in meanwhile. */
      async function storeAnswer(request: Promise<Space>, becomesActive = false): Promise<string> {
        // Read before the wait, because afterwards it may already be the key of another user.
        const userKey = currentUserKey();
        const space = await request;
        if (currentUserKey() === userKey) {
          get().upsertSpaces([space], becomesActive ? space.id : undefined);
          shareChange({ kind: 'space-changed', space });
        }
        return space.id;
      }

      // The cloud comes first, so a refused deletion leaves the Space here and can be repeated.
      // Declared outside the returned object because createSpaceSync needs it too.
      async function deleteSpaceOnServer(spaceId: string): Promise<void> {
        try {
          await proxyDeleteSpace(spaceId);
        } catch (error) {
          if (!isNotFound(error)) throw error;
          console.warn(
            `[spaceStore] Space ${spaceId} was already absent on server; continuing Vevav unbind.`,
          );
        }
        // Deleted in the cloud, it can't be opened again, so a failure here changes nothing.
        await forgetWorkspace(spaceId).catch((error) =>
          console.warn(`[spaceStore] Failed to unbind deleted Space ${spaceId}:`, error),
        );
        get().deleteSpace(spaceId);
        shareChange({ kind: 'space-deleted', spaceId });
      }

      return {
        ...freshSpaceState(),
        ...createSpaceSync({ get, change }, deleteSpaceOnServer),

        resetForUser: (userId) => change((state) => resetForUser(state, userId)),
        ensureLegacySpace(userId = getAuthStore().user_id) {
          const userKey = userKeyFor(userId);
          const id = legacySpaceIdFor(userKey);
          const { spaces, activeSpaceId } = get();
          if (!spaces[id]) get().upsertSpaces([newLegacySpace(id, userKey)]);
          if (!activeSpaceId) set({ activeSpaceId: id });
          return id;
        },

        setActiveSpace(spaceId) {
          if (!get().spaces[spaceId]) {
            console.warn(`Space ${spaceId} not found`);
            return;
          }
          set({ activeSpaceId: spaceId });
          // A local legacy Space is synced each time, since the sync is what replaces it with the
          // cloud's. Nothing waits for it: the switch takes effect at once, and the sync handles
          // its own failures.
          if (isLocalLegacySpaceId(spaceId) || get().shouldSyncProjects(spaceId)) {
            void get().syncProjectsFromServer(spaceId);
          }
        },
        getActiveSpace: () => get().getSpaceById(get().activeSpaceId),
        getSpaceById: (spaceId) => (spaceId && get().spaces[spaceId]) || null,
        getAllSpaces: () => Object.values(get().spaces).sort((a, b) => b.updatedAt - a.updatedAt),
        // Undefined and null differ here: undefined keeps the active Space, null leaves none
        // active.
        upsertSpaces: (spaces, activeSpaceId) =>
          change((state) => ({
            ...upsertSpaces(state, spaces),
            activeSpaceId: activeSpaceId === undefined ? state.activeSpaceId : activeSpaceId,
          })),
        updateSpace(spaceId, patch) {
          const space = get().spaces[spaceId];
          if (!space) return;
          // Merged key by key, unlike the other fields: { a: 1 } patched with { b: 2 } keeps both.
          // A key left out of the patch therefore stays.
          const metadata = { ...space.metadata, ...patch.metadata };
          get().upsertSpaces([{ ...space, ...patch, metadata, updatedAt: Date.now() }]);
        },
        deleteSpace(spaceId) {
          const { spaces, projectsBySpaceId } = get();
          if (!spaces[spaceId]) return;
          // The previews live in another store, which withoutSpaces doesn't reach, so they are
          // removed here session by session.
          for (const projectId of Object.keys(projectsBySpaceId[spaceId] ?? {})) {
            getPageTabStore().removeSessionPreviewProject(projectId);
          }
          change((state) => withoutSpaces(state, [spaceId]));
        },

        createSpaceOnServer({ id, setActive = true, ...space }) {
          const { name, sourceType = 'blank' } = space;
          // The three fields come after the spread because toCloudFields carries no id, and
          // without a given sourceType its undefined would hide the default 'blank'.
          const request = { ...toCloudFields(space), id, name, source_type: sourceType };
          return storeAnswer(proxyCreateSpace(request), setActive);
        },
        async updateSpaceOnServer(spaceId, patch) {
          // Passed on as a function rather than a started request, so that inExistingSpace decides
          // when it is sent.
          const update = () => proxyUpdateSpace(spaceId, toCloudFields(patch));
          await storeAnswer(inExistingSpace(get().getSpaceById(spaceId), update));
        },
        async renameSpaceOnServer(spaceId, name) {
          // A name of mere blanks is ignored without a request or an error, and ' Plans ' is sent
          // as 'Plans'.
          const title = name.trim();
          if (title) await get().updateSpaceOnServer(spaceId, { name: title });
        },
        deleteSpaceOnServer,

        upsertProjectMetas: (metas, sync) =>
          change((state) => upsertProjectMetas(state, metas, sync)),
        updateProjectMeta(projectId, patch) {
          const project = get().getProjectMeta(projectId);
          if (!project) return;
          // The time comes after the patch, so a time in the patch doesn't count.
          get().upsertProjectMetas([{ ...project, ...patch, updatedAt: Date.now() }]);
        },
        removeProjectMeta(projectId) {
          getPageTabStore().removeSessionPreviewProject(projectId);
          change((state) => removeProjectMeta(state, projectId));
        },
        getProjectMeta(projectId) {
          const { projectIdIndex, projectsBySpaceId } = get();
          // The index leads from the session to its Space, whose map has the record. If either
          // lacks the session, the result is null.
          const spaceId = projectId && projectIdIndex[projectId];
          return (spaceId && projectsBySpaceId[spaceId]?.[projectId]) || null;
        },
        getProjectsForSpace(spaceId) {
          const { projectsBySpaceId } = get();
          return spaceId
            ? listVisibleSpaceProjects(projectsBySpaceId, spaceId)
            : listVisibleProjects(projectsBySpaceId);
        },
        // If the session is already noted, the map stays the same object, so components that
        // select it don't render again.
        setLastVisitedProject: (spaceId, projectId) =>
          set(({ lastVisitedProjectBySpace: visited }) =>
            visited[spaceId] === projectId
              ? {}
              : { lastVisitedProjectBySpace: { ...visited, [spaceId]: projectId } },
          ),
        shouldSyncProjects: (spaceId, maxAgeMs) => shouldSyncProjects(get(), spaceId, maxAgeMs),
      };
    },
    {
      name: 'quelix-space-store',
      version: SAVED_SPACES_VERSION,
      storage: createSpaceStorage(),
      // A field of the state that isn't listed here is lost on a reload. The methods are left out
      // too and come from the code at each start.
      partialize: (state): SavedSpaces => ({
        storageEnvironmentKey: state.storageEnvironmentKey,
        activeSpaceId: state.activeSpaceId,
        spaces: state.spaces,
        lastVisitedProjectBySpace: state.lastVisitedProjectBySpace,
        projectsBySpaceId: state.projectsBySpaceId,
        projectIdIndex: state.projectIdIndex,
      }),
      // persist calls this only for a record of another version and then hands the result to
      // merge, so an older record passes through both.
      migrate: (saved) => migrateSavedSpaces(saved) as SavedSpaces,
      // The saved fields win over the fresh ones, and whatever the record lacks, the methods
      // included, stays as created.
      merge: (saved, current) => ({ ...current, ...startFromSavedSpaces(saved) }),
    },
  ),
);

/**
 * For code outside of components: reads the present state without subscribing to changes.
 */
export const getSpaceStore = spaceStore.getState;

/**
 * The component renders again when the selected value is no longer the same by Object.is, so
 * select should return a part of the state rather than build a new object.
 */
export function useSpaceStore<Selected>(select: (state: SpaceStore) => Selected): Selected {
  return useStore(spaceStore, select);
}

function newLegacySpace(id: string, userId: string): Space {
  const now = Date.now();
  return {
    id,
    name: 'Legacy Space',
    description: 'Projects created before the Space layer migration.',
    userId,
    sourceType: 'legacy',
    rootPath: null,
    rootFingerprint: null,
    status: 'active',
    schemaVersion: SPACE_SCHEMA_VERSION,
    createdAt: now,
    updatedAt: now,
    metadata: { legacy: true },
  };
}

/** Leaves out fields that aren't given. */
function toCloudFields(space: SpacePatch): SpaceChange {
  // A field that isn't given is undefined here, which JSON drops. Null is kept, so it is not the
  // same as leaving a field out.
  return {
    name: space.name,
    description: space.description,
    source_type: space.sourceType,
    root_path: space.rootPath,
    root_fingerprint: space.rootFingerprint,
    status: space.status,
    metadata: space.metadata,
  };
}

/**
 * Without a current user there is nobody to ask the backend for, so this only warns and the
 * deletion goes on.
 */
async function forgetWorkspace(spaceId: string): Promise<void> {
  const user = currentUser();
  if (user) await deleteWorkspace(spaceId, user);
  else {
    console.warn(`[spaceStore] No email available; skipped Vevav workspace unbind for ${spaceId}.`);
  }
}
