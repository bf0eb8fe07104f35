/*
 * Creates, opens, changes, merges and removes sessions in the project store while keeping the
 * Space store's list in step. A session can be held by either store or by both: `getProjectById`
 * lays the list's record over the runtime, and the actions that open, change or remove a session
 * start from that merged view. `changeAndSync` and `upsertProjectsFromServer` write the list first
 * and `projects` second, so what lands in `projects` agrees with the list. The loading marks are
 * kept apart, by session id, and never reach the list.
 */
import { generateId } from '#page/foundation/ids.ts';
import { toProjectMeta } from '#page/foundation/spaces/space-records.ts';
import { spaceStore } from '#page/foundation/spaces/space-store.ts';
import { isAutoCreatedPlaceholderProject } from '#page/foundation/spaces/visible-projects.ts';
import { createChatStore } from '../chat/chat-store.ts';
import { disposeProjectEventStore } from '../events/index.ts';
import { closeProjectStreams } from './close-project-streams.ts';
import { isEmptyProject, mergeMetaIntoRuntime, syncProjectMeta } from './project-records.ts';
import {
  changeProject,
  findProject,
  type ProjectActions,
  type ProjectChange,
  type ProjectStoreApi,
  without,
} from './project-state.ts';
import type { ProjectRuntime } from './project-types.ts';
import { withRecentChoices } from './save-setting.ts';

export function projectActions(store: ProjectStoreApi): ProjectActions {
  const { getState: get, setState: set } = store;

  // Looks the session up in the merged view, so a session known only to the list gets its own
  // record in `projects` here. An unknown id changes nothing and logs a warning that ends with
  // `purpose`.
  function changeAndSync(projectId: string, change: ProjectChange, purpose = ''): void {
    const project = findProject(store, projectId, purpose);
    if (!project) return;
    // Both stores replace `metadata` as a whole in the spreads below, so the old keys are copied
    // in first: `{ status: 'completed' }` on top of `{ createdFrom: 'home' }` keeps both.
    const changed = { ...change, metadata: { ...project.metadata, ...change.metadata } };
    // The Space's list comes first: it takes precedence over this store, whose listeners would
    // otherwise still see the old values.
    syncProjectMeta({ ...project, updatedAt: Date.now(), ...changed });
    changeProject(store, project, changed);
  }

  // A mark is the presence of the id with the value true; clearing it deletes the key instead of
  // storing false.
  function setMark(
    marks: 'historyLoadingProjectIds' | 'historyLoadIncompleteProjectIds',
    projectId: string,
    isSet: boolean,
  ): void {
    const marked = get()[marks];
    // A missing id counts as false, so setting a mark twice or clearing one that isn't there calls
    // no listener.
    if (Boolean(marked[projectId]) === isSet) return;
    set({ [marks]: isSet ? { ...marked, [projectId]: true } : without(marked, projectId) });
  }

  return {
    createProject(given) {
      const { id = generateId(), historyId, setActive = true, ...project } = given;
      const now = Date.now();
      const chat = createChatStore();
      // The new chat gets its first task at once. `isEmptyProject` relies on it: a session without
      // a task doesn't count as empty there.
      chat.getState().create();
      console.log('[store] Creating a new project');
      const created: ProjectRuntime = {
        ...project,
        mode: project.mode ?? null,
        workdirMode: project.workdirMode ?? null,
        createdAt: project.createdAt ?? now,
        updatedAt: project.updatedAt ?? now,
        id,
        spaceId: project.spaceId ?? spaceStore.getState().activeSpaceId ?? undefined,
        chat,
        queuedMessages: [],
        metadata: withRecentChoices(id, {
          status: 'active',
          // An undefined value would hide one that is merged in later.
          ...(historyId && { historyId }),
          ...(project.description === 'Auto-created project' && { autoCreatedPlaceholder: true }),
          ...project.metadata,
        }),
      };
      // A session that replaces one with the same id starts with a fresh chat, so the old mark for
      // missing tasks is dropped with it.
      set(({ projects, activeProjectId, historyLoadIncompleteProjectIds: incomplete }) => ({
        projects: { ...projects, [id]: created },
        historyLoadIncompleteProjectIds: without(incomplete, id),
        activeProjectId: setActive ? id : activeProjectId,
      }));
      syncProjectMeta(created);
      return id;
    },

    setActiveProject(projectId) {
      if (!projectId) {
        set({ activeProjectId: null });
        return;
      }
      const spaces = spaceStore.getState();
      // The lookup comes before any change, so an unknown id leaves the session that is shown in
      // place.
      const project = findProject(store, projectId);
      if (!project) return;
      // Stores the merged record, which gives a session from the list its own entry in `projects`,
      // with `chat: null`.
      set(({ projects }) => ({
        activeProjectId: projectId,
        projects: { ...projects, [projectId]: { ...project, updatedAt: Date.now() } },
      }));
      // The session is made active before its Space is. The listener that closes sessions of
      // another Space then finds matching ids and leaves this one open.
      if (project.spaceId && spaces.spaces[project.spaceId]) {
        spaces.setActiveSpace(project.spaceId);
        spaces.setLastVisitedProject(project.spaceId, projectId);
      }
    },

    setProjectSpace: (projectId, spaceId) => changeAndSync(projectId, { spaceId }),
    updateProject(projectId, change) {
      if (get().getProjectById(projectId)) changeAndSync(projectId, change);
    },

    upsertProjectsFromServer(given) {
      if (given.length === 0) return;
      const records = given.map((record) => ({
        ...record,
        metadata: withRecentChoices(record.id, record.metadata, record.updated_at),
      }));
      spaceStore.getState().upsertProjectMetas(records.map(toProjectMeta));
      // Reads after the list was updated, so each record already holds the cloud's values merged
      // with the runtime's chat and queue. An id that can't be found is dropped by the empty
      // array.
      const changed = records.flatMap(({ id }) => get().getProjectById(id) ?? []);
      const byId = Object.fromEntries(changed.map((project) => [project.id, project]));
      set(({ projects }) => ({ projects: { ...projects, ...byId } }));
    },

    cleanupAutoCreatedEmptyProjects() {
      const empty = Object.values(get().projects).filter(
        (project) => isAutoCreatedPlaceholderProject(project) && isEmptyProject(project),
      );
      if (empty.length === 0) return;
      for (const { id } of empty) get().removeProject(id);
      console.warn(`[ProjectStore] Removed ${empty.length} auto-created empty Project(s).`);
    },

    removeProject(projectId) {
      const project = findProject(store, projectId);
      if (!project) return;
      closeProjectStreams(project);
      set((state) => ({
        projects: without(state.projects, projectId),
        navLeadByProjectId: without(state.navLeadByProjectId, projectId),
        historyLoadIncompleteProjectIds: without(state.historyLoadIncompleteProjectIds, projectId),
        activeProjectId: state.activeProjectId === projectId ? null : state.activeProjectId,
      }));
      disposeProjectEventStore(projectId);
      // The list's record has to go as well: `getProjectById` would otherwise build the session
      // anew from it.
      spaceStore.getState().removeProjectMeta(projectId);
    },

    getProjectById(projectId) {
      const runtime = get().projects[projectId ?? ''];
      const meta = spaceStore.getState().getProjectMeta(projectId);
      if (!meta) return runtime ?? null;
      // The runtime is the key if there is one, else the list's record. Changes replace these
      // objects, so a changed runtime misses the cache, and comparing `meta` catches a changed
      // list.
      const known = mergedProjects.get(runtime ?? meta);
      if (known?.meta === meta) return known.project;
      const project = mergeMetaIntoRuntime(runtime, meta);
      mergedProjects.set(runtime ?? meta, { meta, project });
      return project;
    },

    setHistoryId: (projectId, historyId) =>
      changeAndSync(
        projectId,
        { metadata: { historyId, serverSynced: true } },
        ' for setting history ID',
      ),
    setHistoryLoadingProject: (projectId, isLoading) =>
      setMark('historyLoadingProjectIds', projectId, isLoading),
    setHistoryLoadIncomplete: (projectId, isIncomplete) =>
      setMark('historyLoadIncompleteProjectIds', projectId, isIncomplete),
  };
}

/** Keeps merged records stable, so that callers can compare them by identity. */
const mergedProjects = new WeakMap<object, { meta: object; project: ProjectRuntime }>();
