import type { ChildProcess } from 'node:child_process';

/**
 * Ends a program that was started `detached` (except on Windows), along with everything it started.
 */
export function endGroup(leader: ChildProcess, signal: NodeJS.Signals): void {
  if (process.platform === 'win32' || leader.pid === undefined) {
    leader.kill();
    return;
  }
  try {
    process.kill(-leader.pid, signal);
  } catch {
    // It has already ended.
  }
}
