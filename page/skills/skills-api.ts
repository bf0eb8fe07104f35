/*
 * Wraps the backend's skill endpoints: the packages on disk, their files, and each user's
 * settings. Folder and skill names pass through at() to form the request paths. Reading functions
 * smooth out incomplete answers, while the writing ones mostly return the answer as it is, so
 * callers must check success themselves. The import is the exception with logic of its own, since
 * it may be sent more than once.
 */
import type { SkillFile, SkillImport, SkillSettings, SkillUser } from '#api/skills.ts';
import { noticeLeaving } from '#page/foundation/account/auth-store.ts';
import {
  localDelete,
  localGet,
  localGetBlob,
  localMultipartPost,
  localPost,
  localPut,
} from '#page/foundation/requests/local-backend.ts';
import { at } from '#page/foundation/requests/paths.ts';
import { untilAnswered } from '#page/foundation/requests/repeat-lost-request.ts';
import { requireAccepted } from '#page/foundation/requests/service-response.ts';
import { translate } from '#page/foundation/texts/translation.ts';

const SKILL_REQUEST_TIMEOUT_MS = 30_000;

export async function fetchSkills() {
  // A refusal also lacks the list, but isn't an empty one.
  const answer = requireAccepted(await localGet('/skills'), 'Failed to load skills');
  // Refusals have been dealt with above, so a missing list here counts as no skills, and callers
  // get an array.
  return answer?.skills ? answer : { success: true, skills: [] };
}

/** Its SKILL.md. */
export function fetchSkill(folder: string) {
  return localGet(at('/skills/{folder}', { folder }));
}

export function writeSkillFile(folder: string, content: string) {
  return localPost(at('/skills/{folder}', { folder }), { content });
}

export function deleteSkillPackage(folder: string) {
  return localDelete(at('/skills/{folder}', { folder }), undefined, undefined, limitedRequest());
}

export interface SkillFileEntry {
  path: string;
  size: number | null;
  mimeType?: string | null;
}

export async function fetchSkillFiles(
  folder: string,
): Promise<{ success: boolean; files: SkillFileEntry[] }> {
  const answer = await localGet(at('/skills/{folder}/files', { folder }));
  if (!Array.isArray(answer?.files)) return { success: true, files: [] };
  // A missing success counts as true; only an explicit false is passed on as a failure.
  return { success: answer.success !== false, files: answer.files.flatMap(toFileEntry) };
}

/** Some backends name a file only by its path. */
function toFileEntry(file: string | Partial<SkillFile> | null): SkillFileEntry[] {
  // A null size means unknown, which differs from an empty file with size 0.
  if (typeof file === 'string') return [{ path: file, size: null }];
  // Returning an array lets flatMap drop an entry without a path, so one bad entry doesn't spoil
  // the list.
  if (typeof file?.path !== 'string') return [];
  const { path, size, mimeType } = file;
  return [
    {
      path,
      size: typeof size === 'number' ? size : null,
      mimeType: typeof mimeType === 'string' ? mimeType : null,
    },
  ];
}

export function fetchSkillFile(folder: string, path: string): Promise<Blob> {
  return localGetBlob(at('/skills/{folder}/file', { folder }), { path }, limitedRequest());
}

/** Replaces skills with these folder names. Without any, the answer lists those that already exist. */
export async function importSkillArchive(
  zip: Uint8Array<ArrayBuffer>,
  replacements: string[] = [],
): Promise<SkillImport> {
  const form = new FormData();
  form.set('file', new Blob([zip]), 'skill.zip');
  if (replacements.length > 0) form.set('replacements', replacements.join(','));
  // Created before the first await, so that leaving while the list is loading is noticed too.
  const hasLeft = noticeLeaving();
  // This must be read before anything is sent: afterwards, skills added by a lost first attempt
  // would look like older ones.
  const { skills: before } = await fetchSkills();
  const send = async (isRepeated: boolean): Promise<SkillImport> => {
    const answer = await localMultipartPost('/skills/import', form);
    if (!answer) return { success: false, error: translate('layout.skill-import-failed') };
    // The first answer is passed on untouched, because its conflicts can't come from this import.
    if (!isRepeated || !answer.conflicts) return answer;
    // The others were added by the first attempt, of which only the answer was lost.
    const conflicts = answer.conflicts.filter(({ folderName }) =>
      before.some(({ skillDirName }) => skillDirName === folderName),
    );
    // If only Cake existed before and the repeat reports Tea and Cake, only Cake is left to ask
    // about. If it reports only Tea, the first attempt did the work and the result is a success.
    return conflicts.length > 0 ? { ...answer, conflicts } : { success: true };
  };
  return untilAnswered(send, () => !hasLeft());
}

export function fetchSkillConfig(user: SkillUser) {
  return localGet('/skills/config', user);
}

export function initSkillConfig(user: SkillUser) {
  return localPost('/skills/config/init', user);
}

export function saveSkillConfig(user: SkillUser, name: string, settings: SkillSettings) {
  return localPut(at('/skills/config/{name}', { name }), { ...user, ...settings });
}

export function deleteSkillConfig(user: SkillUser, name: string) {
  // The user goes into the address here, whereas saveSkillConfig sends it in the body beside the
  // settings.
  const path = at('/skills/config/{name}', { name }, user);
  return localDelete(path, undefined, undefined, limitedRequest());
}

function limitedRequest(): { signal: AbortSignal } {
  // The time runs from the creation of the signal, so each request needs a new one; a shared
  // signal would stay aborted after the first 30 seconds.
  return { signal: AbortSignal.timeout(SKILL_REQUEST_TIMEOUT_MS) };
}
