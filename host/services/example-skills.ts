import { randomUUID } from 'node:crypto';
import { cp, mkdir, readdir, rename, rm } from 'node:fs/promises';
import { dirname, join } from 'node:path';
import type { ServiceContext } from './service.ts';

/** Gives the user the example skills of `source` that aren't there; nothing is overwritten. */
export async function seedExampleSkills(
  { folders, log }: Pick<ServiceContext, 'folders' | 'log'>,
  source: string,
): Promise<void> {
  try {
    await mkdir(folders.skills, { recursive: true, mode: 0o700 });
    const present = new Set(await readdir(folders.skills));
    for (const name of await readdir(source)) {
      if (!present.has(name)) await copyWhole(join(source, name), join(folders.skills, name));
    }
  } catch (error) {
    log.error(`[SKILLS] Could not copy the example skills: ${(error as Error).message}`);
  }
}

/** Half a skill would never be completed: its folder would be there. */
async function copyWhole(source: string, target: string): Promise<void> {
  // No skill has a hidden folder.
  const draft = join(dirname(target), `.${randomUUID()}`);
  try {
    await cp(source, draft, { recursive: true });
    await rename(draft, target);
  } finally {
    await rm(draft, { recursive: true, force: true });
  }
}
