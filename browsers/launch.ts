import { type ChildProcess, spawn } from 'node:child_process';
import { setTimeout as sleep } from 'node:timers/promises';
import { BACKEND_ENVIRONMENT } from '#api/backend-environment.ts';
import { answersOn } from './devtools.ts';

const START_LIMIT_MS = 5000;
const CHECK_MS = 100;

export interface BrowserPrograms {
  /** Full path of the browser; null when there is none. */
  browser: string | null;
  /** The script that starts a browser and keeps it. */
  launcher: string;
  /** Of the user's proxy, with its credentials. */
  proxy?: string | null;
  /** The file with the cookies that the browser begins with. */
  cookies: string;
}

/** Starts a browser with a window that can be driven on `port`, and outlives this program. */
export async function launchBrowser(
  { browser, launcher, proxy, cookies }: BrowserPrograms,
  port: number,
  profileFolder: string,
): Promise<ChildProcess> {
  if (!browser) throw new Error('No Chromium browser was found on this computer');
  const started = spawn(process.execPath, [launcher, browser, String(port), profileFolder], {
    detached: true,
    stdio: 'ignore',
    env: {
      ...process.env,
      [BACKEND_ENVIRONMENT.browserCookies]: cookies,
      // Not an argument: other users could read that.
      ...(proxy && { HTTP_PROXY: proxy }),
    },
  });
  started.unref();
  // Reported below, when it doesn't answer.
  started.on('error', () => {});

  const deadline = Date.now() + START_LIMIT_MS;
  while (Date.now() < deadline) {
    if (await answersOn(port)) return started;
    if (started.exitCode !== null) throw new Error(reasonOfEnd());
    await sleep(CHECK_MS);
  }
  started.kill();
  throw new Error(`The browser did not answer on port ${port}`);
}

function reasonOfEnd(): string {
  const { DISPLAY, WAYLAND_DISPLAY } = process.env;
  return process.platform === 'linux' && !DISPLAY && !WAYLAND_DISPLAY
    ? 'A browser needs a display, and there is none here'
    : 'The browser ended at once';
}
