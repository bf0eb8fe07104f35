import { spawn } from 'node:child_process';
import { endProcessTree } from '#host/services/backend/index.ts';

const LIMITS = {
  /** Long enough for a first start on a busy computer. */
  pageMs: 60_000,
  /** How long a version that shows no page may take to end before it is killed. */
  endMs: 15_000,
};

/** What a new version tells the former one: null once its page has come up, else why it can't. */
interface Report {
  failure: string | null;
}

/**
 * Starts another version, which outlives this process, and waits for its page. Returns null once
 * that has come up. Otherwise ends that version, and returns the reason, which may be empty.
 */
export async function handOver(
  program: string,
  parameters: string[],
  limits = LIMITS,
): Promise<string | null> {
  const child = spawn(process.execPath, [program, ...parameters], {
    detached: true,
    stdio: ['ignore', 'ignore', 'ignore', 'ipc'],
    windowsHide: true,
  });
  const failure = await new Promise<string | null>((resolve) => {
    child.once('message', ({ failure }: Report) => resolve(failure));
    child.once('error', ({ message }) => resolve(message));
    // Comes after a report.
    child.once('close', () => resolve(''));
    setTimeout(resolve, limits.pageMs, '');
  });
  if (failure !== null && child.pid) await endProcessTree(child.pid, limits.endMs);
  return failure;
}

/** Whether another version has started this one, and opens again if this one fails. */
export function isFormerVersionWaiting(): boolean {
  return process.connected ?? false;
}

/** Returns false when no former version is waiting. */
export async function reportToFormerVersion(failure: string | null): Promise<boolean> {
  if (!isFormerVersionWaiting()) return false;
  await new Promise((resolve) => process.send?.({ failure } satisfies Report, resolve));
  process.disconnect();
  return true;
}
