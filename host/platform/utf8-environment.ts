import { execFile } from 'node:child_process';
import { promisify } from 'node:util';

/**
 * Chromium can't store anything in a folder whose name has letters that the system's encoding lacks, and
 * without an installed locale that is all but ASCII. So it then gets UTF-8, with the user's language.
 */
export async function withUtf8(env: NodeJS.ProcessEnv): Promise<NodeJS.ProcessEnv> {
  if (process.platform !== 'linux') return env;
  const encoding = await promisify(execFile)('locale', ['charmap'], { env }).then(
    ({ stdout }) => stdout.trim(),
    // Systems without this program know UTF-8 only.
    () => 'UTF-8',
  );
  if (encoding === 'UTF-8') return env;
  const language = env.LANGUAGE || env.LC_ALL || env.LC_MESSAGES || env.LANG;
  return { ...env, LC_ALL: 'C.UTF-8', ...(language && { LANGUAGE: language }) };
}
