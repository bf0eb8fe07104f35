import type { Stats } from 'node:fs';
import { stat } from 'node:fs/promises';
import { isInside, realPlace } from '#disk/inside.ts';

/** The files that the agents of a run have created. Their places are real paths. */
export class MadeFiles {
  private readonly identities = new Map<string, string>();

  async add(place: string): Promise<void> {
    this.identities.set(place, await identityOf(place));
  }

  /** False if somebody has put another file in its place. */
  async has(place: string): Promise<boolean> {
    const known = this.identities.get(place);
    return known !== undefined && known === (await identityOf(place).catch(() => null));
  }
}

async function identityOf(place: string): Promise<string> {
  const { dev, ino, birthtimeNs } = await stat(place, { bigint: true });
  return `${dev} ${ino} ${birthtimeNs}`;
}

/**
 * Files outside the agents' folder that a browser or a connector has saved for them. They may be read without asking,
 * and nothing else.
 */
export class SavedFiles extends MadeFiles {
  private folder: string | null = null;

  /** `since` is when the task began, in milliseconds. */
  constructor(private readonly since: number) {
    super();
  }

  /** What is saved in this folder from the beginning of the task on counts, too. */
  async addFrom(folder: string): Promise<void> {
    this.folder = await realPlace(folder);
  }

  override async has(place: string): Promise<boolean> {
    if (await super.has(place)) return true;
    if (this.folder === null || !isInside(this.folder, place)) return false;
    const stats = await stat(place).catch(() => null);
    return stats !== null && this.isNew(stats);
  }

  /** Whatever is in a new folder is new, but an old one changes with each new file. */
  private isNew(stats: Stats): boolean {
    const { birthtimeMs, mtimeMs } = stats;
    return birthtimeMs >= this.since || (!stats.isDirectory() && mtimeMs >= this.since);
  }
}
