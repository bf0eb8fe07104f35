import { readFile } from 'node:fs/promises';
import { homedir } from 'node:os';
import { join, resolve } from 'node:path';

const USUAL = { DESKTOP: 'Desktop', DOCUMENTS: 'Documents', DOWNLOAD: 'Downloads' };

/** Returns where the user has this folder, or would have it. */
export async function findOwnFolder(key: keyof typeof USUAL): Promise<string> {
  const home = homedir();
  const usual = join(home, USUAL[key]);
  if (process.platform !== 'linux') return usual;
  // Linux desktops localise the names of these folders, and record them in this file.
  const settings = join(process.env.XDG_CONFIG_HOME || join(home, '.config'), 'user-dirs.dirs');
  const text = await readFile(settings, 'utf8').catch(() => '');
  const written = text.match(new RegExp(`^XDG_${key}_DIR="(.*)"`, 'm'))?.[1];
  return written ? resolve(written.replace('$HOME', home)) : usual;
}
