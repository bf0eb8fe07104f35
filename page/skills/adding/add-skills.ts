import { RequestError, reasonOf } from '#page/foundation/requests/service-response.ts';
import { translate } from '#page/foundation/texts/translation.ts';
import { trackFeatureUsed } from '#page/foundation/usage-events.ts';
import { toast } from '#page/kit/components/toaster.tsx';
import { importSkillArchive } from '../skills-api.ts';
import { getSkillsStore, type NewSkill } from '../skills-store.ts';

interface Adding {
  /** Asks whether the skill of this name may be replaced. */
  mayReplace: (skillName: string) => Promise<boolean>;
  onPackageWritten: () => void;
}

/** Adds a skill that is a single text. Resolves to whether it was added, and shows the user any error. */
export async function addWrittenSkill(
  skill: NewSkill,
  usage: { action: 'create' } | { action: 'upload'; format: 'md' },
  onPackageWritten: () => void,
): Promise<boolean> {
  try {
    await getSkillsStore().addSkill(skill);
  } catch (error) {
    // The service's reason may be that the disk is full.
    return showError(error instanceof RequestError ? reasonOf(error, '') : '');
  }
  toast.success(translate('agents.skill-added-success'));
  trackFeatureUsed('skills', usage);
  onPackageWritten();
  return true;
}

/**
 * Adds the skills of an archive. `onConflict` is called before the user is asked about those that exist
 * already. Resolves to whether the archive needs no further attempt.
 */
export async function addSkillArchive(
  archive: Uint8Array<ArrayBuffer>,
  { mayReplace, onPackageWritten, onConflict }: Adding & { onConflict: () => void },
): Promise<boolean> {
  try {
    const { conflicts = [], ...outcome } = await importSkillArchive(archive);
    if (conflicts.length === 0) {
      if (!outcome.success) return showError(outcome.error);
      trackFeatureUsed('skills', { action: 'upload', format: 'zip' });
    } else {
      onConflict();
      const replaced: string[] = [];
      for (const [folder, name] of new Map(
        conflicts.map((one) => [one.folderName, one.skillName]),
      )) {
        if (await mayReplace(name)) replaced.push(folder);
      }
      if (replaced.length === 0) {
        // Its other skills are new.
        await readSkillsAgain(onPackageWritten);
        return true;
      }
      const { success, error } = await importSkillArchive(archive, replaced);
      if (!success) return showError(error);
    }
  } catch {
    return showError();
  }
  await readSkillsAgain(onPackageWritten);
  toast.success(translate('agents.skill-added-success'));
  return true;
}

function showError(reason = ''): false {
  toast.error(reason || translate('agents.skill-add-error'));
  return false;
}

async function readSkillsAgain(onPackageWritten: () => void): Promise<void> {
  await getSkillsStore()
    .syncFromDisk()
    .catch((error) => {
      console.error('[Skills] Refresh after import failed:', error);
      toast.warning(translate('agents.library-global-load-failed'));
    });
  onPackageWritten();
}
