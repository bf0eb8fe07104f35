import { chmod, lstat, mkdir, mkdtemp } from 'node:fs/promises';

/**
 * Returns a folder that only this user can change, for files in a place that all users share. That
 * is `path`, unless someone else has already created it.
 */
export async function ensurePrivateFolder(path: string): Promise<string> {
  await mkdir(path, { recursive: true, mode: 0o700 }).catch(() => {});
  const found = await lstat(path).catch(() => null);
  // Windows has no user ids, but a separate temporary folder for each user.
  const isOwn = found?.isDirectory() && found.uid === (process.getuid?.() ?? found.uid);
  if (!isOwn) return mkdtemp(`${path}-`);
  if (process.platform !== 'win32') await chmod(path, 0o700);
  return path;
}
