import { mkdir, readdir, rename } from 'node:fs/promises';
import { basename, dirname, join, parse } from 'node:path';
import type { AccountId } from '#api/user.ts';
import { accountFolderName, OWNED } from '#disk/folder-names.ts';
import { answersOn } from './devtools.ts';

/** Profiles from before accounts were told apart. */
const UNOWNED_PROFILE = /^(?:automation|preview|pool-(\d+))$/;

/** Returns the folder with an account's browser profiles. */
export function profilesOf(folder: string, account: AccountId): string {
  return join(folder, accountFolderName(account));
}

/** Returns the file with the cookies that an account's browsers start with. */
export function cookiesOf(file: string, account: AccountId): string {
  const { dir, name, ext } = parse(file);
  return join(dir, `${name}-${accountFolderName(account)}${ext}`);
}

/**
 * Gives the first account that signs in the profiles from before accounts were told apart. Browsers
 * that are still running keep theirs until that account's next start.
 */
export async function claimProfiles(folder: string, account: string): Promise<void> {
  const own = profilesOf(folder, account);
  // Even if there is nothing to claim now, because it shows who was first.
  await mkdir(own, { recursive: true, mode: 0o700 });
  for (const name of await findUnowned(folder, own)) {
    const [isProfile, port] = UNOWNED_PROFILE.exec(name) ?? [];
    if (!isProfile || (port && (await answersOn(Number(port))))) continue;
    // Fails if the account already has one, because an earlier version was used in between.
    await rename(join(folder, name), join(own, name)).catch(() => {});
  }
}

/** Does the same for the saved cookies. Host and backend may both try. */
export async function claimCookies(file: string, account: string): Promise<void> {
  const own = cookiesOf(file, account);
  const unowned = await findUnowned(dirname(file), own);
  if (unowned.includes(basename(file))) await rename(file, own).catch(() => {});
}

/** Returns nothing if another account was here first: what is left isn't for this one. */
async function findUnowned(folder: string, own: string): Promise<string[]> {
  const names = await readdir(folder).catch((): string[] => []);
  const others = names.filter((name) => name.includes(OWNED) && name !== basename(own));
  return others.length > 0 ? [] : names;
}
