/*
 * Gathers the places a folder dialog can offer: the home folder, the user's own folders, and
 * drives or mounted volumes. Candidates are collected without regard to whether they exist, then
 * checked together, so one slow path doesn't add its wait to the others.
 */
import { readdir, stat } from 'node:fs/promises';
import { homedir, userInfo } from 'node:os';
import { join } from 'node:path';
import { setTimeout as delay } from 'node:timers/promises';
import { findOwnFolder } from '#disk/own-folders.ts';
import { texts } from '#host/texts/index.ts';
import type { FolderListing } from './contract.ts';

type Place = FolderListing['places'][number];

/** Lists the user's own folders and the drives, as far as they exist. */
export async function listPlaces(): Promise<Place[]> {
  const home = homedir();
  const [own, drives] = await Promise.all([ownFolders(home), listDrives()]);
  const places = [{ name: texts.home, path: home }, ...own, ...drives];
  // `filter` can't wait for promises, so the results are matched by index, which also keeps the
  // order.
  const exist = await Promise.all(places.map(({ path }) => exists(path)));
  return places.filter((_place, index) => exist[index]);
}

async function ownFolders(home: string): Promise<Place[]> {
  const folders = [
    { name: texts.desktop, path: await findOwnFolder('DESKTOP') },
    { name: texts.documents, path: await findOwnFolder('DOCUMENTS') },
    { name: texts.downloads, path: await findOwnFolder('DOWNLOAD') },
  ];
  // An own folder that is the home folder itself would be listed twice.
  return folders.filter(({ path }) => path !== home);
}

async function listDrives(): Promise<Place[]> {
  if (process.platform === 'win32') {
    // Offers all 26 letters, such as `C:` with the path `C:\`; the later check drops those without
    // a drive.
    return [...'ABCDEFGHIJKLMNOPQRSTUVWXYZ'].map((letter) => ({
      name: `${letter}:`,
      path: `${letter}:\\`,
    }));
  }
  const mounted = await Promise.all(
    mountFolders().map(async (folder) => {
      const entries = await readdir(folder, { withFileTypes: true }).catch(() => []);
      // Links aren't followed here, so a symbolic link to a folder is left out.
      return entries
        .filter((entry) => entry.isDirectory())
        .map(({ name }) => ({ name, path: join(folder, name) }));
    }),
  );
  return [{ name: texts.computer, path: '/' }, ...mounted.flat()];
}

function mountFolders(): string[] {
  if (process.platform === 'darwin') return ['/Volumes'];
  try {
    const { username } = userInfo();
    return [`/media/${username}`, `/run/media/${username}`];
  } catch {
    // In a container, the user may have no name.
    return [];
  }
}

/** Checking a network drive that is gone can take half a minute. */
function exists(path: string): Promise<boolean> {
  // Whatever hasn't answered within 300 ms counts as missing. The timer doesn't keep the process
  // alive.
  return Promise.race([leadsToFolder(path), delay(300, false, { ref: false })]);
}

/**
 * Follows links, and turns every failure into false. Unlike `exists`, it has no time limit.
 */
export function leadsToFolder(path: string): Promise<boolean> {
  return stat(path).then(
    (target) => target.isDirectory(),
    () => false,
  );
}
