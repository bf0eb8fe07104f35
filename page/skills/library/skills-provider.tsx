import { type ReactNode, useEffect, useState } from 'react';
import { useSearchParams } from 'react-router';
import { isUserOccupied } from '#page/foundation/moving-on.ts';
import { shownWhenLoaded } from '#page/kit/shown-when-loaded.tsx';
import { useRemoveParameter } from '#page/kit/use-remove-parameter.ts';
import { DeleteSkillDialog } from './delete-skill-dialog.tsx';
import { ownEntryId } from './library-entries.ts';
import { SkillsContext } from './skills-context.ts';
import { type SkillsLibraryState, useSkillsLibraryState } from './use-skills-library.ts';

const SkillUploadDialog = shownWhenLoaded(() => import('../adding/skill-upload-dialog.tsx'));

interface SkillsProviderProps {
  /** The page shows the skills, so its address may ask for a dialog. */
  active: boolean;
  children: ReactNode;
}

/** Loads the list of skills for everything in it, and shows the dialogs to add and delete one. */
export default function SkillsProvider({ active, children }: SkillsProviderProps) {
  // Reading the profile of each Space takes long, and is needed only once the skills are shown.
  const [wasActive, setWasActive] = useState(active);
  if (active && !wasActive) setWasActive(true);
  const library = useSkillsLibraryState(wasActive);
  const { uploadMode, setUploadMode, deleteTarget, setDeleteTarget } = library;
  const removeParameter = useRemoveParameter();
  useAskedDialog(active, library);

  // It may still ask a question after it was closed.
  const [wasOpened, setWasOpened] = useState(false);
  if (uploadMode && !wasOpened) setWasOpened(true);

  return (
    <SkillsContext value={library}>
      {children}
      {wasOpened && (
        <SkillUploadDialog
          mode={uploadMode}
          onClose={() => setUploadMode(null)}
          onWrite={() => setUploadMode('create')}
          onPackageWritten={library.notifyPackageWrite}
        />
      )}
      <DeleteSkillDialog
        skill={deleteTarget}
        onClose={() => setDeleteTarget(null)}
        onDeleted={(skill) => removeParameter('skillId', ownEntryId(skill))}
      />
    </SkillsContext>
  );
}

/** A link can lead to a dialog. While that can't open, it waits. */
function useAskedDialog(
  active: boolean,
  { openSkillDialog, loading, pendingIds }: SkillsLibraryState,
) {
  const [query] = useSearchParams();
  const removeParameter = useRemoveParameter();
  const asked = active ? query.get('skillAction') : null;
  // biome-ignore lint/correctness/useExhaustiveDependencies: these two decide whether it can open.
  useEffect(() => {
    if (asked !== 'upload' && asked !== 'create') return;
    // Whoever has begun to write meanwhile doesn't want it any more.
    if (isUserOccupied() || openSkillDialog(asked)) removeParameter('skillAction', asked);
  }, [asked, openSkillDialog, removeParameter, loading, pendingIds]);
}
