import type { ParseKeys } from 'i18next';
import { useEffect, useMemo, useState } from 'react';
import { useTranslation } from 'react-i18next';
import { useStore } from 'zustand';
import { useAuthStore } from '#page/foundation/account/auth-store.ts';
import { isListedSpace } from '#page/foundation/spaces/placeholders.ts';
import { spaceDisplayName, spaceNamer } from '#page/foundation/spaces/space-names.ts';
import type { Space } from '#page/foundation/spaces/space-records.ts';
import { useSpaceStore } from '#page/foundation/spaces/space-store.ts';
import { toast } from '#page/kit/components/toaster.tsx';
import { type SkillRecord, SkillSignInRequiredError, useSkillsStore } from '../skills-store.ts';
import { buildSkillLibraryEntries, type SkillLibraryEntry } from './library-entries.ts';
import {
  createSkillsLibrary,
  type SaveOutcome,
  type SkillChange,
  type SkillDialogMode,
} from './skills-library.ts';

/** The list of all skills, and what can be done with it. Changes to a busy skill or list are ignored. */
export interface SkillsLibraryState {
  entries: SkillLibraryEntry[];
  /** Those whose profiles may have skills. */
  spaces: Space[];
  /** The skills of this computer are being read. */
  loading: boolean;
  profilesLoading: boolean;
  /** What could not be loaded, in the user's language. */
  errors: string[];
  refresh(): void;
  /** Grows with each refresh. */
  refreshKey: number;
  /** Grows whenever the files of a skill were written. */
  previewGeneration: number;
  notifyPackageWrite(): void;
  /** Skills whose settings are being saved. */
  pendingIds: ReadonlySet<string>;
  /** Shows the user any error. */
  updateGlobal(skill: SkillRecord, change: SkillChange): Promise<boolean>;
  updateGlobalMany(skills: readonly SkillRecord[], change: SkillChange): Promise<void>;
  /** Which dialog to add a skill is open. */
  uploadMode: SkillDialogMode | null;
  setUploadMode(mode: SkillDialogMode | null): void;
  /** False while it can't be opened. */
  openSkillDialog(mode: SkillDialogMode): boolean;
  openUpload(): void;
  /** The skill that the user is asked about before it is deleted. */
  deleteTarget: SkillRecord | null;
  setDeleteTarget(skill: SkillRecord | null): void;
}

export function useSkillsLibraryState(isWanted: boolean): SkillsLibraryState {
  const { t } = useTranslation();
  const [library] = useState(createSkillsLibrary);
  const state = useStore(library.store);
  const skills = useSkillsStore((store) => store.skills);
  const spaces = useSpacesWithProfiles();
  const email = useAuthStore((auth) => auth.email);
  const userId = useAuthStore((auth) => auth.user_id);

  const { refreshKey, profiles, hasGlobalFailure, spaceFailures } = state;
  // biome-ignore lint/correctness/useExhaustiveDependencies: the key asks for another load.
  useEffect(
    () => (isWanted ? library.load(spaces, { email, userId }) : undefined),
    [isWanted, library, spaces, email, userId, refreshKey],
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
      async updateGlobal(skill, change) {
        const outcome = await library.save(skill, change);
        showFailure([outcome]);
        return outcome === 'saved';
      },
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
  const key = JSON.stringify(listed.map(({ id, name }) => [id, name]));
  // biome-ignore lint/correctness/useExhaustiveDependencies: the key says all that matters of them.
  return useMemo(() => listed, [key]);
}
