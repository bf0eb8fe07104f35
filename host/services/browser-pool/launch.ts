import { spawn } from 'node:child_process';
import { setTimeout as sleep } from 'node:timers/promises';
import { findBrowser } from '#host/platform/index.ts';
import { answersOn } from './devtools.ts';

const START_LIMIT_MS = 5000;
const CHECK_MS = 100;

/** Starts a browser that can be driven on `port` and outlives the application. */
export async function launchBrowser(port: number, profileFolder: string): Promise<void> {
  const browser = spawn(programPath(), commandLine(port, profileFolder), {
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
  browser.kill('SIGKILL');
  throw new Error(`The browser did not answer on port ${port}`);
}

function programPath(): string {
  try {
    return findBrowser();
  } catch {
    throw new Error('No Chromium browser was found on this computer');
  }
}

function commandLine(port: number, profileFolder: string): string[] {
  const switches = [
    `--remote-debugging-port=${port}`,
    `--user-data-dir=${profileFolder}`,
    '--no-first-run',
    '--no-default-browser-check',
    '--hide-crash-restore-bubble',
    '--disable-background-networking',
    '--disable-component-update',
    '--disable-quic',
    '--disable-sync',
  ];
  // Chromium refuses to run as root with its sandbox; the second switch hides its warning bar.
  if (process.getuid?.() === 0) switches.push('--no-sandbox', '--test-type');
  return [...switches, 'about:blank'];
}
