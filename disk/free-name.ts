import { writeFile } from 'node:fs/promises';
import { join, parse } from 'node:path';

/**
 * Creates an empty file, to be replaced by the real one, and returns its path. If the name is taken, it
 * gets a number.
 */
export async function reserveName(folder: string, fileName: string): Promise<string> {
  const { name, ext } = parse(fileName);
  for (let number = 1; ; number++) {
    const path = join(folder, number === 1 ? fileName : `${name} (${number})${ext}`);
    try {
      await writeFile(path, '', { flag: 'wx' });
      return path;
    } catch (error) {
      if ((error as NodeJS.ErrnoException).code !== 'EEXIST') throw error;
    }
  }
}
