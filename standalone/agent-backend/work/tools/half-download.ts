import { createHash } from 'node:crypto';
import { readdir, rm, stat } from 'node:fs/promises';
import { homedir } from 'node:os';
import { join } from 'node:path';
import { setTimeout as sleep } from 'node:timers/promises';

/** After that npx takes another process's download for a dead one. */
const DEAD_AFTER_MS = 60_000;

/**
 * When npx is ended during a download, it later takes the packages that it has half for whole ones, and the program
 * never starts again. So what it has of such a program is removed. The files themselves stay in npm's cache.
 */
export async function removeHalfDownload(
  words: string[],
  variables: NodeJS.ProcessEnv,
): Promise<void> {
  const folder = downloadFolder(words, variables);
  if (!folder) return;
  // Quelix can be closed meanwhile.
  while (await isDownloading(folder)) await sleep(500, null, { ref: false });
  const modules = await readdir(join(folder, 'node_modules')).catch(() => null);
  // This comes last.
  if (!modules || modules.includes('.package-lock.json')) return;
  await rm(folder, { recursive: true, force: true, maxRetries: 3 });
}

/** Returns where npx keeps the program of this command, or null if it doesn't start one. */
function downloadFolder(words: string[], variables: NodeJS.ProcessEnv): string | null {
  const start = words.findIndex((word) => /(^|[\\/])npx(\.cmd)?$/i.test(word));
  if (start < 0) return null;
  const args = words.slice(start + 1);
  const chosen = args.flatMap((arg, index) => {
    if (arg === '-p' || arg === '--package') return args[index + 1] ?? [];
    return /^--package=(.+)/.exec(arg)?.[1] ?? [];
  });
  const program = args.find((arg) => !arg.startsWith('-'));
  const packages = chosen.length > 0 ? chosen : [program ?? ''];
  const key = packages.sort((one, other) => one.localeCompare(other, 'en')).join('\n');
  const name = createHash('sha512').update(key).digest('hex').slice(0, 16);
  return join(npmCache(variables), '_npx', name);
}

function npmCache({ npm_config_cache, LOCALAPPDATA, HOME }: NodeJS.ProcessEnv): string {
  if (npm_config_cache) return npm_config_cache;
  if (process.platform === 'win32' && LOCALAPPDATA) return join(LOCALAPPDATA, 'npm-cache');
  return join(HOME ?? homedir(), '.npm');
}

/** The process may belong to another program, or be the one that was just ended. */
async function isDownloading(folder: string): Promise<boolean> {
  const lock = await stat(join(folder, 'concurrency.lock')).catch(() => null);
  return lock !== null && Date.now() - lock.mtimeMs < DEAD_AFTER_MS;
}
