import mime from 'mime';
import { Turns } from '../../turns.ts';

/** How many pictures a model is shown at once. Services refuse more. */
export const MOST_PICTURES = 19;
/** Enough to read a printed page. Services make larger pictures smaller themselves. */
const LONGEST_SIDE = 1568;
/** Unpacked, a picture of a few kilobytes can take a gigabyte, so there is only one at a time. */
const turns = new Turns();

export function isPicture(path: string): boolean {
  return /^image\/(png|jpeg|gif|webp)$/.test(mime.getType(path) ?? '');
}

/**
 * Keeps small versions of pictures, as they were when an agent first saw them. Their files may be
 * moved or changed afterwards. `place` is where the agent came across the picture.
 */
export class Album {
  private readonly pictures = new WeakMap<object, Map<string, Promise<Buffer | null>>>();

  /** Returns a JPEG, or null if there is no such picture. */
  look(place: object, path: string): Promise<Buffer | null> {
    const here = this.pictures.get(place) ?? new Map<string, Promise<Buffer | null>>();
    const picture = here.get(path) ?? turns.run('picture', () => makeSmall(path)).catch(() => null);
    this.pictures.set(place, here.set(path, picture));
    return picture;
  }

  forget(place: object, path: string): void {
    this.pictures.get(place)?.delete(path);
  }
}

async function makeSmall(path: string): Promise<Buffer> {
  const { default: sharp } = await import('sharp');
  // The library would keep what it has unpacked.
  sharp.cache(false);
  return sharp(path)
    .autoOrient()
    .resize({ width: LONGEST_SIDE, height: LONGEST_SIDE, fit: 'inside', withoutEnlargement: true })
    .flatten({ background: 'white' })
    .jpeg()
    .toBuffer();
}
