import { createHash, randomUUID } from 'node:crypto';
import { mkdirSync, readdirSync, rmSync, statSync } from 'node:fs';
import { link, readFile, rename, rm, writeFile } from 'node:fs/promises';
import { dirname, join } from 'node:path';
import { promisify } from 'node:util';
import { gunzip, gzip } from 'node:zlib';
import { whenFree } from '#disk/when-free.ts';

/** Beside the runs' folders. */
const SHARED = 'shared-copies';
/** Earlier copies aren't compressed, and have no ending. Others are left from a killed program. */
const COPY = /^[\da-f]{64}(\.|$)/;

const [compress, decompress] = [promisify(gzip), promisify(gunzip)];

/**
 * The copies of files in the folder of one run. What a run leaves behind is what the next one finds, so
 * most contents belong to several runs. The disk has them only once, with a name in each run's folder
 * and one in the folder that they share, where the next run finds them.
 */
export class RunCopies {
  private readonly shared: string;

  constructor(private readonly folder: string) {
    this.shared = join(dirname(folder), SHARED);
  }

  /** Call this before anything is added. */
  create(): void {
    mkdirSync(this.shared, { recursive: true, mode: 0o700 });
  }

  async add(digest: string, bytes: Buffer): Promise<void> {
    const name = `${digest}.gz`;
    const [own, shared] = [join(this.folder, name), join(this.shared, name)];
    await link(shared, own).catch(() => {});
    // A power cut may have damaged it.
    if (await this.read(digest)) return;
    const draft = `${own}.${randomUUID()}`;
    try {
      await writeFile(draft, await compress(bytes), { mode: 0o600 });
      await whenFree(own, () => rename(draft, own));
    } catch (error) {
      await rm(draft, { force: true });
      throw error;
    }
    // Some disks can't give a file two names, and none gives it any number. Then there are two files.
    await rm(shared, { force: true })
      .then(() => link(own, shared))
      .catch(() => {});
  }

  /** Returns null if there is no copy, or only a damaged one. */
  async read(digest: string): Promise<Buffer | null> {
    const own = join(this.folder, digest);
    const bytes = await readFile(`${own}.gz`)
      .then((packed) => decompress(packed))
      .catch(() => readFile(own))
      .catch(() => null);
    return bytes && digestOf(bytes) === digest ? bytes : null;
  }

  /** Also removes what other runs would find, unless one of them has it already. */
  remove(): void {
    for (const name of namesIn(this.folder)) {
      const own = join(this.folder, name);
      const isOnlyHere = (statSync(own, { throwIfNoEntry: false })?.nlink ?? 0) <= 2;
      // It goes first: without the other name, nothing would lead to it after a crash.
      if (isOnlyHere) rmSync(join(this.shared, name), { force: true });
      rmSync(own, { force: true });
    }
  }

  /** Returns the bytes on the disk, by name. */
  sizes(): Map<string, number> {
    const sizes = new Map<string, number>();
    for (const name of namesIn(this.folder)) {
      sizes.set(name, statSync(join(this.folder, name), { throwIfNoEntry: false })?.size ?? 0);
    }
    return sizes;
  }
}

function namesIn(folder: string): string[] {
  try {
    return readdirSync(folder).filter((name) => COPY.test(name));
  } catch {
    // Nothing was kept of the run.
    return [];
  }
}

export function digestOf(bytes: Buffer): string {
  return createHash('sha256').update(bytes).digest('hex');
}
