import { rm, stat, statfs } from 'node:fs/promises';
import { join } from 'node:path';
import { listTree } from '#disk/list-tree.ts';
import { runGit } from './git.ts';
import type { Repository } from './repository.ts';

/** Git stores each version of a file whole at first. Either of these is worth the work. */
const MANY = { objects: 200, kilobytes: 50_000 };
/** In kilobytes. Packing must never take the room that the user's own work needs. */
const LEFT_FREE = 500_000;
/** Leaves the computer to whoever works on it. */
const GENTLY = ['-c', 'pack.threads=1', '-c', 'pack.windowMemory=200m'];
const PATIENCE = 60 * 60_000;
/** Git's exit code for options that it doesn't know. */
const UNKNOWN_OPTION = 129;

/** Packs and versions that aren't complete. */
const DRAFT = /^\.?tmp[-_]/;

type Loose = typeof MANY;

interface Size extends Loose {
  /** The kilobytes of what is packed already. */
  packed: number;
}

/**
 * Packs the versions of files, which then need a small part of the room. Nothing is ever removed, not
 * even what no branch leads to.
 */
export class Packing {
  private readonly atWork = new Set<string>();
  /** What was left when a repository was last packed. */
  private readonly left = new Map<string, Loose>();

  constructor(private readonly leftFree = LEFT_FREE) {}

  /** Call this when versions were added. Runs can go on meanwhile. Never rejects. */
  async added(repository: Repository): Promise<void> {
    const { folder, gitFolder, isCreatedHere } = repository;
    if (!isCreatedHere || this.atWork.has(gitFolder)) return;
    this.atWork.add(gitFolder);
    try {
      const { objects, kilobytes, packed } = await measure(folder);
      const left = this.left.get(gitFolder) ?? { objects: 0, kilobytes: 0 };
      const isWorthIt =
        objects - left.objects >= MANY.objects || kilobytes - left.kilobytes >= MANY.kilobytes;
      if (!isWorthIt) return;
      await removeDrafts(join(gitFolder, 'objects'));
      const { bavail, bsize } = await statfs(gitFolder);
      // For a moment, everything can be there twice.
      if ((bavail * bsize) / 1000 < kilobytes + packed + this.leftFree) return;
      await pack(folder);
      this.left.set(gitFolder, await measure(folder));
    } catch (error) {
      console.error(`The versions in ${folder} could not be packed:`, error);
    } finally {
      this.atWork.delete(gitFolder);
    }
  }
}

async function pack(folder: string): Promise<void> {
  const repack = (...options: string[]) => {
    const argv = [...GENTLY, 'repack', '-d', '-l', '--quiet', ...options];
    return runGit(folder, argv, { mustFinish: true, patience: PATIENCE });
  };
  // Also joins small packs, since Git gets slow with hundreds of them. Older ones of it can't.
  const found = await repack('--geometric=2');
  const { exitCode, stderr } = found.exitCode === UNKNOWN_OPTION ? await repack() : found;
  // What couldn't be packed stays as it was.
  if (exitCode !== 0) console.error(`Git could not pack the versions in ${folder}: ${stderr}`);
  // Each run has two references, which would otherwise remain thousands of files.
  await runGit(folder, ['pack-refs', '--all'], { mustFinish: true });
}

/**
 * Git never removes those that it was writing when it was killed or the disk was full. Each can be as
 * large as all versions.
 */
async function removeDrafts(objects: string): Promise<void> {
  for (const entry of await listTree(objects)) {
    if (!entry.isFile() || !DRAFT.test(entry.name)) continue;
    const draft = join(entry.parentPath, entry.name);
    const changed = await stat(draft).catch(() => null);
    // Git may be writing a younger one.
    if (changed && changed.mtimeMs < Date.now() - PATIENCE) await rm(draft, { force: true });
  }
}

async function measure(folder: string): Promise<Size> {
  const counts = (await runGit(folder, ['count-objects', '-v'])).stdout.toString();
  const read = (name: string) => Number(new RegExp(`^${name}: (\\d+)$`, 'm').exec(counts)?.[1]);
  return {
    objects: read('count') || 0,
    kilobytes: read('size') || 0,
    packed: read('size-pack') || 0,
  };
}
