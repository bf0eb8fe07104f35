import { createHash } from 'node:crypto';
import { join } from 'node:path';
import { writeWholeFile } from '#disk/whole-file.ts';

/**
 * Saves what a tool returns in a file, where the agent can read it, and returns its path. The same
 * content has the same path, so that repeated results look alike.
 */
export async function keepResult(
  folder: string,
  content: string | Uint8Array,
  extension: string,
): Promise<string> {
  const hash = createHash('sha256').update(content).digest('hex').slice(0, 16);
  const path = join(folder, hash + extension);
  await writeWholeFile(path, content);
  return path;
}
