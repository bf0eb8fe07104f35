import { createHash } from 'node:crypto';
import { readdir, rm, stat } from 'node:fs/promises';
import { homedir } from 'node:os';
import { join } from 'node:path';
import { setTimeout as sleep } from 'node:timers/promises';

/** After that npx takes another process's download for a dead one. */
const DEAD_AFTER_MS = 60_000;
/** By then npx has found out whether there is a new version of a program. */
const LOOKING_MS = 5000;
/** What npm calls a package, or a program in `.bin`, while it puts a new version in its place. */
const REPLACED = /^\..+-[a-z\d]{8}$/i;

/** Where connectors of ours are starting from. Older versions of npm keep no lock while they download. */
const starting = new Set<string>();

/**
 * When npx is ended during a download or an update, it later takes the packages that it has half for whole ones, or
 * fails to replace them, and the program never starts again. So what it has of such a program is removed. The files
 * themselves stay in npm's cache.
 * Call what this returns once the program has started or failed: only then may another one do the same.
 */
export async function removeHalfDownload(
  words: string[],
  variables: NodeJS.ProcessEnv,
): Promise<() => void> {
  const folder = downloadFolder(words, variables);
  if (!folder) return () => {};
  // Quelix can be closed meanwhile.
  const wait = () => sleep(500, null, { ref: false });
  const limit = performance.now() + LOOKING_MS;
  while (starting.has(folder)) {
    await wait();
    const mayChange = starting.has(folder) && performance.now() < limit;
    if (!mayChange && (await stateOf(folder)) === 'whole') return () => {};
  }
  starting.add(folder);
  const end = () => void starting.delete(folder);
  try {
    while (await isLocked(folder)) await wait();
    if ((await stateOf(folder)) === 'half') {
      await rm(folder, { recursive: true, force: true, maxRetries: 3 });
    }
    return end;
  } catch (error) {
    end();
    throw error;
  }
}

async function stateOf(folder: string): Promise<'none' | 'half' | 'whole'> {
  const modules = join(folder, 'node_modules');
  const names = await readdir(modules).catch(() => null);
  if (!names) return 'none';
  const groups = names.filter((name) => name === '.bin' || name.startsWith('@'));
  const grouped = await Promise.all(
    groups.map((group) => readdir(join(modules, group)).catch(() => [])),
  );
  const isReplacing = [names, ...grouped].flat().some((name) => REPLACED.test(name));
  // At the first download, the list comes last.
  return names.includes('.package-lock.json') && !isReplacing ? 'whole' : 'half';
}

export function isNpx(word: string): boolean {
  return /(^|[\\/])npx(\.cmd)?$/i.test(word);
}

/** Returns where npx keeps the program of this command, or null if it doesn't start one. */
function downloadFolder(words: string[], variables: NodeJS.ProcessEnv): string | null {
  const start = words.findIndex(isNpx);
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
async function isLocked(folder: string): Promise<boolean> {
  const lock = await stat(join(folder, 'concurrency.lock')).catch(() => null);
  return lock !== null && Date.now() - lock.mtimeMs < DEAD_AFTER_MS;
}
