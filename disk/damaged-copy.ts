import { copyFileSync, existsSync, readdirSync, renameSync, rmSync } from 'node:fs';
import { basename, dirname, join } from 'node:path';

/** Call this before a damaged file is replaced, because the new one lacks what can't be read. */
export function keepDamagedCopy(file: string): void {
  copyFileSync(file, newCopyOf(file));
}

/** Moves a damaged file away, so that a new one can take its place. */
export function setDamagedAside(file: string): void {
  try {
    renameSync(file, newCopyOf(file));
  } catch (error) {
    // Most likely it can't be replaced either.
    console.warn(`A damaged file stays where it is: ${(error as Error).message}`);
  }
}

export function removeDamagedCopies(file: string): void {
  const folder = dirname(file);
  if (!existsSync(folder)) return;
  for (const name of readdirSync(folder)) {
    if (name.startsWith(`${basename(file)}${MARK}`)) rmSync(join(folder, name), { force: true });
  }
}

export function removeWithDamagedCopies(file: string): void {
  rmSync(file, { force: true });
  removeDamagedCopies(file);
}

const MARK = '.damaged-';

function newCopyOf(file: string): string {
  return `${file}${MARK}${Date.now()}`;
}
