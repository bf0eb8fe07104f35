import { link, mkdir, readdir, readFile, rename, rm } from 'node:fs/promises';
import { dirname, join, parse } from 'node:path';
import { createTurns } from '#api/turns.ts';
import type { AccountId } from '#api/user.ts';
import { accountFolderName } from '#disk/folder-names.ts';
import { createWholeFile } from '#disk/whole-file.ts';
import { answersOn } from './devtools.ts';

/** Profiles from before accounts were told apart. */
const UNOWNED_PROFILE = /^(?:automation|preview|pool-(\d+))$/;
/** The file that names the account to which they belong. */
const FIRST_ACCOUNT = 'first-account';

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
 * that are still running keep theirs until that account asks again.
 */
export async function claimProfiles(folder: string, account: string): Promise<void> {
  if (!(await isFirst(folder, account))) return;
  const own = profilesOf(folder, account);
  await mkdir(own, { recursive: true, mode: 0o700 }).catch(() => {});
  for (const name of await readdir(folder).catch((): string[] => [])) {
    const [isProfile, port] = UNOWNED_PROFILE.exec(name) ?? [];
    if (!isProfile || (port && (await answersOn(Number(port))))) continue;
    // Fails if the account already has one, because an earlier version was used in between.
    await rename(join(folder, name), join(own, name)).catch(() => {});
  }
}

/** Does the same for the saved cookies. Host and backend may both try. */
export async function claimCookies(file: string, account: string): Promise<void> {
  if (!(await isFirst(dirname(file), account))) return;
  // Unlike renaming, this also fails if the account already has some.
  await link(file, cookiesOf(file, account))
    .then(() => rm(file))
    .catch(() => {});
}

const inTurn = createTurns();

/** Whoever asks first stays the first. */
function isFirst(folder: string, account: string): Promise<boolean> {
  return inTurn(async () => {
    const note = join(folder, FIRST_ACCOUNT);
    const isNoted = await createWholeFile(note, account).catch(() => false);
    return isNoted || (await readFile(note, 'utf8').catch(() => null)) === account;
  });
}
