import { createStore } from 'zustand/vanilla';
import type { User } from '#api/user.ts';
import { answerInTime } from '#page/foundation/requests/answer-in-time.ts';
import { resolveLocalBaseUrl } from '#page/foundation/requests/connection.ts';
import type { Space } from '#page/foundation/spaces/space-records.ts';
import { fetchWorkspaceConfiguration } from '#page/foundation/spaces/workspace-configuration.ts';
import { expireSkills, readSkills } from '../skills-at-start.ts';
import { getSkillsStore, type SkillRecord } from '../skills-store.ts';
import type { SpaceProfile } from './library-entries.ts';
import { loadSpaceProfiles } from './load-profiles.ts';

export type SkillDialogMode = 'upload' | 'create';
export type SkillChange = Partial<Pick<SkillRecord, 'enabled' | 'scope'>>;

/** Why skills of Spaces are missing: one Space couldn't be loaded, or the user is signed out. */
type SpaceFailure = { spaceName: string } | 'signed-out';

export interface LibraryState {
  /** The skills of this computer are being read. */
  loading: boolean;
  profilesLoading: boolean;
  hasGlobalFailure: boolean;
  spaceFailures: SpaceFailure[];
  /** Sorted by Space. */
  profiles: SpaceProfile[];
  /** Grows with each refresh. */
  refreshKey: number;
  /** Grows whenever the files of a skill were written. */
  previewGeneration: number;
  /** Skills whose settings are being saved. */
  pendingIds: ReadonlySet<string>;
  /** Which dialog to add a skill is open. */
  uploadMode: SkillDialogMode | null;
  /** The skill that the user is asked about before it is deleted. */
  deleteTarget: SkillRecord | null;
}

/** "skipped": the skill was busy. */
export type SaveOutcome = 'saved' | 'skipped' | { error: unknown };

/** There may be hundreds of Spaces, and each change draws the whole list again. */
const SHOW_DELAY_MS = 200;

export type SkillsLibrary = ReturnType<typeof createSkillsLibrary>;

/** Everything about the list of skills that no other screen needs. */
export function createSkillsLibrary() {
  const store = createStore<LibraryState>(() => ({
    // Until the first load there is nothing to act on.
    loading: true,
    profilesLoading: true,
    hasGlobalFailure: false,
    spaceFailures: [],
    profiles: [],
    refreshKey: 0,
    previewGeneration: 0,
    pendingIds: new Set(),
    uploadMode: null,
    deleteTarget: null,
  }));
  const { getState, setState } = store;
  const isBusy = () => getState().loading || getState().pendingIds.size > 0;

  async function loadOwnSkills(signal: AbortSignal): Promise<void> {
    const hasFailed = await answerInTime(resolveLocalBaseUrl().then(readSkills)).then(
      () => false,
      () => true,
    );
    if (!signal.aborted) setState({ loading: false, hasGlobalFailure: hasFailed });
  }

  async function loadProfiles(
    spaces: readonly Space[],
    user: User | null,
    signal: AbortSignal,
  ): Promise<void> {
    if (!user || spaces.length === 0) {
      const spaceFailures: SpaceFailure[] = spaces.length > 0 ? ['signed-out'] : [];
      setState({ spaceFailures, profiles: [], profilesLoading: false });
      return;
    }
    const ids = new Set(spaces.map(({ id }) => id));
    // What is shown stays until it is loaded again.
    const profiles = new Map(
      getState()
        .profiles.filter(({ space }) => ids.has(space.id))
        .map((profile) => [profile.space.id, profile]),
    );
    let timer: ReturnType<typeof setTimeout> | undefined;
    const show = () => {
      timer = undefined;
      if (signal.aborted) return;
      const shown = [...profiles.values()];
      setState({ profiles: shown.sort((a, b) => (a.space.id < b.space.id ? -1 : 1)) });
    };
    const failed = await loadSpaceProfiles(spaces, {
      load: (space, ending) =>
        fetchWorkspaceConfiguration(space.id, user, space.name, { signal: ending }),
      onLoaded(profile) {
        profiles.set(profile.space.id, profile);
        timer ??= setTimeout(show, SHOW_DELAY_MS);
      },
      signal,
    });
    clearTimeout(timer);
    if (signal.aborted) return;
    for (const { id } of failed) profiles.delete(id);
    show();
    const spaceFailures = failed.map(({ name }) => ({ spaceName: name }));
    setState({ spaceFailures, profilesLoading: false });
  }

  const isFree = ({ id }: SkillRecord) => !getState().loading && !getState().pendingIds.has(id);

  /** One after the other. The skills are marked together, as each mark draws the whole list again. */
  async function saveAll(
    skills: readonly SkillRecord[],
    change: SkillChange,
  ): Promise<SaveOutcome[]> {
    const ids = new Set(skills.filter(isFree).map(({ id }) => id));
    setState(({ pendingIds }) => ({ pendingIds: new Set([...pendingIds, ...ids]) }));
    const outcomes: SaveOutcome[] = [];
    for (const { id } of skills) {
      outcomes.push(ids.has(id) ? await saveOne(id, change) : 'skipped');
    }
    setState(({ pendingIds }) => ({
      pendingIds: new Set([...pendingIds].filter((other) => !ids.has(other))),
    }));
    return outcomes;
  }

  function saveOne(id: string, change: SkillChange): Promise<SaveOutcome> {
    return answerInTime(getSkillsStore().updateSkill(id, change)).then(
      () => 'saved',
      (error) => ({ error }),
    );
  }

  return {
    store,

    /** Loads everything again. Returns a function that aborts the load. */
    load(spaces: readonly Space[], user: User | null): () => void {
      const ending = new AbortController();
      setState({
        loading: true,
        profilesLoading: true,
        hasGlobalFailure: false,
        spaceFailures: [],
      });
      void loadOwnSkills(ending.signal);
      void loadProfiles(spaces, user, ending.signal);
      return () => ending.abort();
    },

    refresh(): void {
      if (isBusy()) return;
      expireSkills();
      setState(({ refreshKey }) => ({ refreshKey: refreshKey + 1 }));
    },
    notifyPackageWrite: () =>
      setState(({ previewGeneration }) => ({ previewGeneration: previewGeneration + 1 })),

    setUploadMode: (uploadMode: SkillDialogMode | null) => setState({ uploadMode }),
    /** False while it can't be opened. */
    openSkillDialog(uploadMode: SkillDialogMode): boolean {
      if (isBusy()) return false;
      setState({ uploadMode });
      return true;
    },
    setDeleteTarget(deleteTarget: SkillRecord | null): void {
      if (deleteTarget === null || !isBusy()) setState({ deleteTarget });
    },

    saveAll,
  };
}
