import { createHash } from 'node:crypto';
import { join } from 'node:path';
import { writeWholeFile } from '#disk/whole-file.ts';
import { hiderOf } from './secrets-in-results.ts';

const LONGEST = 40_000;
/** What the line that says where to go on has besides the path. */
const LONGEST_HINT = 120;

/**
 * Keeps the texts that are too long for a tool's result in files, where the agent can read on. The
 * secrets are hidden in them, because files stay when the task is over.
 */
export class LongTexts {
  /** Hides the secrets in a text. */
  readonly hide: (text: string) => string;

  constructor(
    readonly folder: string,
    secrets: readonly string[],
  ) {
    this.hide = hiderOf(secrets) ?? ((text: string) => text);
  }

  /**
   * Returns a text as a tool's result: all of it, or the beginning and where the rest is. `longest` is
   * given if the model has little room.
   */
  async beginningOf(text: string, longest = LONGEST): Promise<string> {
    // Nothing would recognize half a secret at the end of the beginning.
    const safe = this.hide(text);
    const most = Math.min(longest, LONGEST);
    if (safe.length <= most) return safe;
    const path = await this.write(safe);
    const shown = safe.slice(0, Math.max(0, most - path.length - LONGEST_HINT));
    const lines = shown.split('\n');
    const column = (lines.at(-1)?.length ?? 0) + 1;
    return `${shown}\n… ${safe.length - shown.length} more characters. Go on with read_file: path ${path}, offset ${lines.length}, column ${column}.`;
  }

  /**
   * Returns the path of a file with the text. Without a name, the same text has the same path, so that
   * repeated results look alike.
   */
  save(text: string, name?: string): Promise<string> {
    return this.write(this.hide(text), name);
  }

  private async write(safe: string, name?: string): Promise<string> {
    if (!name) return keepResult(this.folder, safe, '.txt');
    const path = join(this.folder, name);
    await writeWholeFile(path, safe);
    return path;
  }
}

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
