import { spawn } from 'node:child_process';
import { setTimeout as sleep } from 'node:timers/promises';
import { findBrowser } from '#host/platform/index.ts';
import { answersOn } from './devtools.ts';

const START_LIMIT_MS = 5000;
const CHECK_MS = 100;

/**
 * Starts a browser that can be driven on `port` and outlives the application. `launcher` is the script that
 * keeps it.
 */
export async function launchBrowser(
  launcher: string,
  port: number,
  profileFolder: string,
): Promise<void> {
  const parameters = [launcher, programPath(), String(port), profileFolder];
  const browser = spawn(process.execPath, parameters, {
    detached: true,
    stdio: 'ignore',
  });
  browser.unref();
  // Told below: it won't answer.
  browser.on('error', () => {});

  const deadline = Date.now() + START_LIMIT_MS;
  while (Date.now() < deadline) {
    if (await answersOn(port)) return;
    await sleep(CHECK_MS);
  }
  browser.kill();
  throw new Error(`The browser did not answer on port ${port}`);
}

function programPath(): string {
  try {
    return findBrowser();
  } catch {
    throw new Error('No Chromium browser was found on this computer');
  }
}
