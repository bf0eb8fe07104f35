import { join } from 'node:path';
import { readTextIfAny, writeWholeFile } from '#disk/whole-file.ts';

/** By domain: when the user last deleted its cookies, in epoch milliseconds. */
type Deletions = Record<string, number>;

const EVERY_DOMAIN = '*';

/**
 * Returns the file that tells browsers which cookies the user has deleted from the saved ones. Those that keep
 * their profile have them, too.
 */
export function deletionsOf(savedCookies: string): string {
  return `${savedCookies}.deleted`;
}

/** `domain` is null if the user has deleted all cookies. */
export async function noteDeletion(savedCookies: string, domain: string | null): Promise<void> {
  const earlier = domain === null ? {} : await readDeletions(savedCookies);
  const deletions: Deletions = { ...earlier, [domain ?? EVERY_DOMAIN]: Date.now() };
  await writeWholeFile(deletionsOf(savedCookies), JSON.stringify(deletions));
}

/** Calls `remove` if the user has deleted cookies since the last call for this profile. */
export async function catchUpOnDeletions(
  savedCookies: string,
  profileFolder: string,
  remove: (isDeleted: (domain: string) => boolean) => Promise<void>,
): Promise<void> {
  const note = join(profileFolder, 'cookies-deleted-until');
  const until = Number(await readTextIfAny(note)) || 0;
  const due = Object.entries(await readDeletions(savedCookies)).filter(([, at]) => at > until);
  if (due.length === 0) return;
  await remove((domain) =>
    due.some(([deleted]) => deleted === EVERY_DOMAIN || reaches(domain, deleted)),
  );
  await writeWholeFile(note, String(Math.max(...due.map(([, at]) => at))));
}

async function readDeletions(savedCookies: string): Promise<Deletions> {
  try {
    return JSON.parse((await readTextIfAny(deletionsOf(savedCookies))) ?? '{}');
  } catch {
    return {};
  }
}

/** Whether a site at one of the domains also gets the cookies of the other. */
function reaches(one: string, other: string): boolean {
  const [first, second] = [one, other].map((domain) => `.${domain.replace(/^\./, '')}`);
  return Boolean(first && second && (first.endsWith(second) || second.endsWith(first)));
}
