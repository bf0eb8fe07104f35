import { type ChildProcess, spawn } from 'node:child_process';
import { setTimeout as sleep } from 'node:timers/promises';
import { BACKEND_ENVIRONMENT } from '#api/backend-environment.ts';
import { type BrowserVersion, readVersion } from './devtools.ts';

/** The first start with a new profile is slow, and slower on a busy computer. */
const START_LIMIT_MS = 30_000;
const CHECK_MS = 100;

export const LAUNCH_FAILURES = {
  noBrowserFound: 'No Chromium browser was found on this computer',
  browserSilent: 'The browser did not answer on port {port}',
  noDisplayHere: 'A browser needs a display, and there is none here',
  browserEnded: 'The browser ended at once',
} as const;

export interface BrowserPrograms {
  /** The full path of the browser, or null if there is none. */
  browser: string | null;
  /** The script that starts the browser and stays with it. */
  launcher: string;
  /** The proxy's address, including credentials. */
  proxy?: string | null;
  /** The file with the cookies that the browser starts with. */
  cookies: string;
  /** Returns the reason for a failed start in the user's language. It is in English by default. */
  explain?(failure: keyof typeof LAUNCH_FAILURES, port: number): string;
}

/**
 * Starts a browser with a window, which can be controlled through `port`. It outlives this program.
 */
export async function launchBrowser(
  { browser, launcher, proxy, cookies, explain = inEnglish }: BrowserPrograms,
  port: number,
  profileFolder: string,
): Promise<{ process: ChildProcess; version: BrowserVersion }> {
  if (!browser) throw new Error(explain('noBrowserFound', port));
  const started = spawn(process.execPath, [launcher, browser, String(port), profileFolder], {
    detached: true,
    stdio: 'ignore',
    env: {
      ...process.env,
      [BACKEND_ENVIRONMENT.browserCookies]: cookies,
      // Unlike arguments, other users can't read the environment.
      ...(proxy && { HTTP_PROXY: proxy }),
    },
  });
  started.unref();
  // The failure is reported below, because the browser doesn't answer.
  started.on('error', () => {});

  const deadline = Date.now() + START_LIMIT_MS;
  while (Date.now() < deadline) {
    const version = await readVersion(port).catch(() => null);
    if (version) return { process: started, version };
    if (started.exitCode !== null) throw new Error(explain(reasonOfEnd(), port));
    await sleep(CHECK_MS);
  }
  started.kill();
  throw new Error(explain('browserSilent', port));
}

function inEnglish(failure: keyof typeof LAUNCH_FAILURES, port: number): string {
  return LAUNCH_FAILURES[failure].replace('{port}', String(port));
}

function reasonOfEnd(): keyof typeof LAUNCH_FAILURES {
  const { DISPLAY, WAYLAND_DISPLAY } = process.env;
  return process.platform === 'linux' && !DISPLAY && !WAYLAND_DISPLAY
    ? 'noDisplayHere'
    : 'browserEnded';
}
