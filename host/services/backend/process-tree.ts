import { execFile } from 'node:child_process';
import { readFile } from 'node:fs/promises';
import { join } from 'node:path';
import { setTimeout as sleep } from 'node:timers/promises';
import { promisify } from 'node:util';

const run = promisify(execFile);
const LOOK_MS = 25;

/** Identifies a process, even if a later one has the same id. */
export interface ProcessIdentity {
  pid: number;
  startedAt: string;
}

/** Returns null when no such process is running. */
export async function identify(pid: number): Promise<ProcessIdentity | null> {
  try {
    const startedAt = await startTime(pid);
    return startedAt ? { pid, startedAt } : null;
  } catch {
    return null;
  }
}

export async function stillRuns({ pid, startedAt }: ProcessIdentity): Promise<boolean> {
  return (await identify(pid))?.startedAt === startedAt;
}

async function startTime(pid: number): Promise<string> {
  if (process.platform === 'linux') {
    const [bootId, stat] = await Promise.all([
      readFile('/proc/sys/kernel/random/boot_id', 'utf8'),
      readFile(`/proc/${pid}/stat`, 'utf8'),
    ]);
    // The program's name, in brackets, may contain spaces, so the fields are counted from its end.
    const fields = stat.slice(stat.lastIndexOf(')') + 2).split(' ');
    const hasEnded = fields[0] === 'Z';
    // The time counts from the system's start, so it needs the boot id to be unique.
    return hasEnded ? '' : `${bootId.trim()} ${fields[19]}`;
  }
  if (process.platform === 'win32') {
    const question = `(Get-Process -Id ${pid}).StartTime.ToFileTimeUtc()`;
    const shell = 'System32\\WindowsPowerShell\\v1.0\\powershell.exe';
    const answer = await run(windowsProgram(shell), ['-NoProfile', '-Command', question], {
      windowsHide: true,
    });
    return answer.stdout.trim();
  }
  const env = { ...process.env, LC_ALL: 'C', TZ: 'UTC' };
  const answer = await run('ps', ['-o', 'lstart=', '-p', String(pid)], { env });
  return answer.stdout.trim();
}

/**
 * Ends a process and everything that it started, by force if it takes too long. The process must
 * lead its own group.
 */
export async function endProcessTree(pid: number, patienceMs: number): Promise<void> {
  if (process.platform === 'win32') {
    // Windows can't ask a program without a window to quit.
    const parameters = ['/PID', String(pid), '/T', '/F'];
    await run(windowsProgram('System32\\taskkill.exe'), parameters, { windowsHide: true }).catch(
      () => {
        // It has ended by itself.
      },
    );
    return;
  }
  const deadline = Date.now() + patienceMs;
  let isThere = signalGroup(pid, 'SIGTERM');
  while (isThere && Date.now() < deadline) {
    await sleep(LOOK_MS);
    isThere = signalGroup(pid, 0);
  }
  if (!isThere) return;
  // What it started may lead groups of its own, which it can't end any more.
  for (const one of await findFamily(pid)) signalGroup(one, 'SIGKILL');
}

/** The process and all that descend from it. */
async function findFamily(pid: number): Promise<Set<number>> {
  const family = new Set([pid]);
  const { stdout } = await run('ps', ['-A', '-o', 'pid=,ppid=']).catch(() => ({ stdout: '' }));
  const processes = stdout.split('\n').map((line) => line.trim().split(/\s+/).map(Number));
  // Also visits those that are added meanwhile.
  for (const parent of family) {
    for (const [child = 0, itsParent] of processes) if (itsParent === parent) family.add(child);
  }
  return family;
}

/** Returns false when no process in the group is left. */
function signalGroup(leader: number, signal: NodeJS.Signals | 0): boolean {
  try {
    process.kill(-leader, signal);
    return true;
  } catch {
    return false;
  }
}

function windowsProgram(path: string): string {
  return join(process.env.SystemRoot ?? 'C:\\Windows', path);
}
