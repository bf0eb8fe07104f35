import { type ChildProcess, spawnSync } from 'node:child_process';
import { join } from 'node:path';

const LIMIT_MS = 5000;

/**
 * Ends a program that was started `detached` (except on Windows), along with everything it started.
 */
export function endGroup(leader: ChildProcess, signal: NodeJS.Signals): void {
  if (process.platform === 'win32') endTree(leader);
  else if (leader.pid !== undefined) sendSignal(-leader.pid, signal);
}

/** Whether anything of such a program is running, even if the program itself has ended. */
export function isGroupThere(leader: ChildProcess): boolean {
  if (process.platform === 'win32') return isRunning(leader);
  return leader.pid !== undefined && sendSignal(-leader.pid, 0);
}

/** Groups have negative ids. Returns false if the process or the group has ended. */
export function sendSignal(id: number, signal: NodeJS.Signals | 0): boolean {
  try {
    return process.kill(id, signal);
  } catch {
    return false;
  }
}

/**
 * Windows finds what a program has started only while the program itself is running, so this waits until
 * all have ended.
 */
function endTree(leader: ChildProcess): void {
  // Another program may have its id by now.
  if (!isRunning(leader)) return;
  const taskkill = join(process.env.SystemRoot ?? 'C:\\Windows', 'System32', 'taskkill.exe');
  const parameters = ['/PID', String(leader.pid), '/T', '/F'];
  spawnSync(taskkill, parameters, { windowsHide: true, timeout: LIMIT_MS });
  leader.kill();
}

function isRunning({ exitCode, signalCode }: ChildProcess): boolean {
  return exitCode === null && signalCode === null;
}
