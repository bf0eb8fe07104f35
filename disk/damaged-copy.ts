import { copyFileSync, existsSync, readdirSync, rmSync } from 'node:fs';
import { basename, dirname, join } from 'node:path';

const MARK = '.damaged-';

/** Call this before a damaged file is replaced, because the new one lacks what can't be read. */
export function keepDamagedCopy(file: string): void {
  copyFileSync(file, `${file}${MARK}${Date.now()}`);
}

/** Deletes the file with all copies from when it was damaged. */
export function removeWithDamagedCopies(file: string): void {
  rmSync(file, { force: true });
  const folder = dirname(file);
  if (!existsSync(folder)) return;
  for (const name of readdirSync(folder)) {
    if (name.startsWith(`${basename(file)}${MARK}`)) rmSync(join(folder, name), { force: true });
  }
}
