import type { ChildProcess } from 'node:child_process';

/**
 * Ends a program that was started `detached` (except on Windows), along with everything it started.
 */
export function endGroup(leader: ChildProcess, signal: NodeJS.Signals): void {
  if (process.platform === 'win32') leader.kill();
  else signalGroup(leader, signal);
}

/** Whether anything of such a program is running, even if the program itself has ended. */
export function isGroupThere(leader: ChildProcess): boolean {
  return process.platform === 'win32' ? leader.exitCode === null : signalGroup(leader, 0);
}

/** Returns false if the group has ended. */
function signalGroup({ pid }: ChildProcess, signal: NodeJS.Signals | 0): boolean {
  try {
    return pid !== undefined && process.kill(-pid, signal);
  } catch {
    return false;
  }
}
