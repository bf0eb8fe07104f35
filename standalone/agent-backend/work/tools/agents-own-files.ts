import { stat } from 'node:fs/promises';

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
