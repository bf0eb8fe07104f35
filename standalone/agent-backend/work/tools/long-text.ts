import { createHash } from 'node:crypto';
import { join } from 'node:path';
import { writeWholeFile } from '#disk/whole-file.ts';

const LONGEST = 40_000;

/**
 * Returns a text as a tool's result. Of a long one, it returns the beginning, and keeps all of it in
 * a file in `folder`, where the agent can read on.
 */
export async function beginningOf(
  text: string,
  folder: string,
  longest = LONGEST,
): Promise<string> {
  if (text.length <= longest) return text;
  const path = await saveText(text, folder);
  const shown = text.slice(0, longest);
  const lines = shown.split('\n');
  const column = (lines.at(-1)?.length ?? 0) + 1;
  return `${shown}\n… ${text.length - longest} more characters. Go on with read_file: path ${path}, offset ${lines.length}, column ${column}.`;
}

/**
 * Returns the path of a file with the text. The same text has the same path, so that repeated results
 * look alike.
 */
export async function saveText(text: string, folder: string): Promise<string> {
  const name = createHash('sha256').update(text).digest('hex').slice(0, 16);
  const path = join(folder, `${name}.txt`);
  await writeWholeFile(path, text);
  return path;
}
