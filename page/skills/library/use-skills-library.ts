/*
 * Joins the library's own store with the shared stores of skills and Spaces and with the current
 * user, and gives React one object to draw from. An effect starts a load once the list is wanted,
 * and again when the Spaces, the user or the refresh key change. Profiles flow from the store
 * through renaming and merging into entries, while failures become translated sentences. Changes
 * go back through the library's saveAll, whose outcomes end here as at most one toast.
 */
import type { ParseKeys } from 'i18next';
import { useEffect, useMemo, useState } from 'react';
import { useTranslation } from 'react-i18next';
import { useStore } from 'zustand';
import { useCurrentUser } from '#page/foundation/account/current-user.ts';
import { isListedSpace } from '#page/foundation/spaces/listed-spaces.ts';
import { spaceDisplayName, spaceNamer } from '#page/foundation/spaces/space-names.ts';
import type { Space } from '#page/foundation/spaces/space-records.ts';
import { useSpaceStore } from '#page/foundation/spaces/space-store.ts';
import { toast } from '#page/kit/components/toaster.tsx';
import { type SkillRecord, SkillSignInRequiredError, useSkillsStore } from '../skills-store.ts';
import { buildSkillLibraryEntries, type SkillLibraryEntry } from './library-entries.ts';
import {
  createSkillsLibrary,
  type LibraryState,
  type SaveOutcome,
  type SkillChange,
  type SkillsLibrary,
} from './skills-library.ts';

/**
 * The spread below also copies load, saveAll and store, but the type hides them: screens save
 * through the two wrappers, which report failures.
 */
type LibraryActions = Pick<
  SkillsLibrary,
  'refresh' | 'notifyPackageWrite' | 'setUploadMode' | 'openSkillDialog' | 'setDeleteTarget'
>;
/**
 * The omitted fields reach the screens in another form: profiles within entries, both kinds of
 * failure as errors.
 */
type ShownState = Omit<LibraryState, 'profiles' | 'hasGlobalFailure' | 'spaceFailures'>;

/** The list of all skills, and what can be done with it. Changes to a busy skill or list are ignored. */
export interface SkillsLibraryState extends LibraryActions, ShownState {
  entries: SkillLibraryEntry[];
  /** Those whose profiles may have skills. */
  spaces: Space[];
  /** What could not be loaded, in the user's language. */
  errors: string[];
  /** Shows the user any error. */
  updateGlobal(skill: SkillRecord, change: SkillChange): Promise<void>;
  updateGlobalMany(skills: readonly SkillRecord[], change: SkillChange): Promise<void>;
  openUpload(): void;
}

export function useSkillsLibraryState(isWanted: boolean): SkillsLibraryState {
  const { t } = useTranslation();
  // React keeps this first library for the life of the component, so pending marks and loaded
  // profiles survive each render.
  const [library] = useState(createSkillsLibrary);
  const state = useStore(library.store);
  const skills = useSkillsStore((store) => store.skills);
  const spaces = useSpacesWithProfiles();
  const user = useCurrentUser();

  // The effect hands on the function that load returns, so any change of its dependencies aborts
  // the running load before the next begins.
  const { refreshKey, profiles, hasGlobalFailure, spaceFailures } = state;
  // biome-ignore lint/correctness/useExhaustiveDependencies: the key asks for another load.
  useEffect(
    () => (isWanted ? library.load(spaces, user) : undefined),
    [isWanted, library, spaces, user, refreshKey],
  );

  const entries = useMemo(() => {
    const nameOf = spaceNamer(t);
    const named = profiles.map(({ space, draft }) => ({
      space: { ...space, name: nameOf(space.name) },
      draft,
    }));
    return buildSkillLibraryEntries(skills, named);
  }, [skills, profiles, t]);
  const errors = useMemo(
    () => [
      ...(hasGlobalFailure ? [t('agents.library-global-load-failed')] : []),
      ...spaceFailures.map((failure) =>
        failure === 'signed-out'
          ? t('agents.library-sign-in')
          : t('agents.library-space-load-failed', { name: spaceDisplayName(failure.spaceName, t) }),
      ),
    ],
    [hasGlobalFailure, spaceFailures, t],
  );

  return useMemo(() => {
    // Of 'saved', error A and error B, the user sees only A. Skipped skills are strings too, and
    // pass without a word.
    const showFailure = (outcomes: SaveOutcome[]) => {
      const failure = outcomes.find((outcome) => typeof outcome === 'object');
      if (failure) toast.error(t(skillSaveErrorKey(failure.error)));
    };
    return {
      ...library,
      ...state,
      entries,
      spaces,
      errors,
      updateGlobal: async (skill, change) => showFailure(await library.saveAll([skill], change)),
      updateGlobalMany: async (changed, change) =>
        showFailure(await library.saveAll(changed, change)),
      openUpload: () => void library.openSkillDialog('upload'),
    };
  }, [library, state, entries, spaces, errors, t]);
}

function skillSaveErrorKey(error: unknown): ParseKeys {
  return error instanceof SkillSignInRequiredError
    ? 'agents.library-sign-in-to-save'
    : 'agents.library-save-failed';
}

/** The list stays the same object until one of them comes, goes or is renamed. */
function useSpacesWithProfiles(): Space[] {
  const spaces = useSpaceStore((store) => store.spaces);
  const projectsBySpaceId = useSpaceStore((store) => store.projectsBySpaceId);
  const listed = Object.values(spaces)
    .filter((space) => space.sourceType !== 'legacy' && isListedSpace(space, projectsBySpaceId))
    .sort((a, b) => a.id.localeCompare(b.id));
  // Spaces a and b give [["a","A"],["b","B"]], in the order of their ids. A change to any other
  // field leaves this string alone, and so doesn't load every profile again. The memo then returns
  // the earlier objects, whose other fields may be out of date.
  const key = JSON.stringify(listed.map(({ id, name }) => [id, name]));
  // biome-ignore lint/correctness/useExhaustiveDependencies: the key says all that matters of them.
  return useMemo(() => listed, [key]);
}
