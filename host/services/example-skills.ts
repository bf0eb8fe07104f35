import { randomUUID } from 'node:crypto';
import { cp, mkdir, readdir, rename, rm } from 'node:fs/promises';
import { dirname, join } from 'node:path';
import type { Log } from '#host/log.ts';

/** Copies the example skills that the user doesn't have yet. Never overwrites anything. */
export async function seedExampleSkills(
  { folders, log }: { folders: { skills: string }; log: Pick<Log, 'error'> },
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

/** Copies completely or not at all: an existing folder would never be completed later. */
async function copyWhole(source: string, target: string): Promise<void> {
  // Hidden folders don't count as skills.
  const draft = join(dirname(target), `.${randomUUID()}`);
  try {
    await cp(source, draft, { recursive: true });
    await rename(draft, target);
  } finally {
    await rm(draft, { recursive: true, force: true });
  }
}
