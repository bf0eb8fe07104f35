import type { Dirent } from 'node:fs';
import { readdir } from 'node:fs/promises';
import { join } from 'node:path';

/**
 * Returns everything in a folder and those below it. Links are listed, but never followed, as they may lead
 * anywhere. Node's own recursive list does follow them in newer versions.
 */
export async function listTree(folder: string): Promise<Dirent[]> {
  const entries = await readdir(folder, { withFileTypes: true });
  const folders = entries.filter((entry) => entry.isDirectory());
  const below = await Promise.all(folders.map(({ name }) => listTree(join(folder, name))));
  return [entries, ...below].flat();
}
