import type { AccountId } from '#api/user.ts';

/** The folder name of a user: the e-mail's local part, made fit for every file system. */
export function userFolderName(email: string): string {
  const [localPart = ''] = email.split('@');
  // biome-ignore lint/suspicious/noControlCharactersInRegex: file names can't hold them
  const name = localPart.replace(/[\s\u0000-\u001f<>:"/\\|?*]/g, '_').replace('.', '_');
  if (!name) throw new Error('The e-mail address gives no folder name');
  return name;
}

/** A project or task id as part of a path: folders named by it are deleted with all they hold. */
export function safeId(id: string): string {
  const safe = id.replace(/[^A-Za-z0-9_-]/g, '');
  if (!safe) throw new Error('The id gives no folder name');
  return safe;
}

/** Separates what belongs to one account from the rest. */
export function accountFolderName(account: AccountId): string {
  return account === null ? 'signed-out' : `account-${safeId(account)}`;
}

/** What the application puts before the name of a pasted file: the time and an id. */
export const PASTED_PREFIX = /^\d{8}-\d{6}-[\da-f]{8}(-[\da-f]{4}){3}-[\da-f]{12}-/;

/** File systems allow 255 bytes, some of which the prefix needs. */
const LONGEST_PASTED_NAME = 200;

/** What stands after the prefix for a file that the user knows by this name. Keeps the extension. */
export function pastedFileName(name: string): string {
  return name.replace(/[^A-Za-z0-9_.-]+/g, '_').slice(-LONGEST_PASTED_NAME);
}
