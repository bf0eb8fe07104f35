import { completeSkillMarkdown } from '#api/skill-markdown.ts';
import { isLocalBackendAvailable } from '#page/foundation/requests/connection.ts';
import { RequestError, reasonOf } from '#page/foundation/requests/service-response.ts';
import { translate } from '#page/foundation/texts/translation.ts';
import { trackFeatureUsed } from '#page/foundation/usage-events.ts';
import { toast } from '#page/kit/components/toaster.tsx';
import { fetchSkills, importSkillArchive, writeSkillFile } from '../skills-api.ts';
import { getSkillsStore, type NewSkill } from '../skills-store.ts';

interface Adding {
  /** Asks whether the skill of this name may be replaced. */
  mayReplace: (skillName: string) => Promise<boolean>;
  /** Called before the user is asked. */
  onConflict: () => void;
  onPackageWritten: () => void;
}

/**
 * Adds a skill that is a single text. If its name is taken, it gets another one. Resolves to whether it was
 * added, and shows the user any error.
 */
export async function addWrittenSkill(
  skill: NewSkill,
  usage: { action: 'create' } | { action: 'upload'; format: 'md' },
  onPackageWritten: () => void,
): Promise<boolean> {
  try {
    await getSkillsStore().addSkill(skill);
  } catch (error) {
    return showFailure(error);
  }
  toast.success(translate('agents.skill-added-success'));
  trackFeatureUsed('skills', usage);
  onPackageWritten();
  return true;
}

/**
 * Adds a skill from a SKILL.md, or replaces the text of the one that has its name. Resolves to whether the
 * file needs no further attempt.
 */
export async function addSkillFile(
  skill: NewSkill,
  { mayReplace, onPackageWritten, onConflict }: Adding,
): Promise<boolean> {
  try {
    const { name, text } = completeSkillMarkdown(skill.fileContent, skill);
    const { skills } = isLocalBackendAvailable() ? await fetchSkills() : { skills: [] };
    const known = skills.find((one) => one.name === name);
    if (!known) {
      return addWrittenSkill(skill, { action: 'upload', format: 'md' }, onPackageWritten);
    }
    onConflict();
    if (!(await mayReplace(name))) return true;
    const { success } = await writeSkillFile(known.skillDirName, text);
    if (!success) return showError();
  } catch (error) {
    return showFailure(error);
  }
  return finish(onPackageWritten);
}

/** Adds the skills of an archive. Resolves to whether it needs no further attempt. */
export async function addSkillArchive(
  archive: Uint8Array<ArrayBuffer>,
  { mayReplace, onPackageWritten, onConflict }: Adding,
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
  return finish(onPackageWritten);
}

async function finish(onPackageWritten: () => void): Promise<true> {
  await readSkillsAgain(onPackageWritten);
  toast.success(translate('agents.skill-added-success'));
  return true;
}

/** The service's reason may be that the disk is full. */
function showFailure(error: unknown): false {
  return showError(error instanceof RequestError ? reasonOf(error, '') : '');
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
