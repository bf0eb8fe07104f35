import { spawn } from 'node:child_process';
import { once } from 'node:events';
import { mkdtemp, writeFile } from 'node:fs/promises';
import { join } from 'node:path';
import { createInterface } from 'node:readline';
import { setTimeout as sleep } from 'node:timers/promises';
import { fileURLToPath } from 'node:url';
import { findBrowserPath } from '../../host/platform/browser-places.mjs';
import { processorSeconds, residentMegabytes, sharedOutMegabytes } from './start/processes.mjs';
import { openWindow } from './start/user.mjs';

const host = fileURLToPath(new URL('../../dist/host/main.js', import.meta.url));
const emptyWindow = fileURLToPath(new URL('start/empty-window.mjs', import.meta.url));

/** Takes the browser's place for one start. Only the application's own window has `--app`. */
const recordSwitches = `#!/bin/sh
case "$*" in *--app=*) printf '%s\\0' "$@" > "$RECORDED_SWITCHES" ;; esac
exec "$RECORDED_BROWSER" "$@"
`;

/**
 * How long the page takes to appear, compared with an empty page in the same browser, and how much
 * memory the idle host uses.
 * @param {import('../bench.mjs').Bench} bench
 */
export async function measure({ env: desktop, figure, median }) {
  const home = await mkdtemp(join(desktop.HOME ?? '', 'start-'));
  const env = { ...desktop, HOME: home, QUELIX_USER_DATA: join(home, 'user-data') };
  /** @param {NodeJS.ProcessEnv} [more] */
  const startHost = (more) => start([host], { ...env, ...more }, '[info][WINDOW] Page painted');

  // The first start creates the browser's profile, and shows which switches the host uses.
  const browser = findBrowserPath({ env, platform: process.platform }) ?? '';
  const switches = join(home, 'switches');
  const recorder = join(home, 'recorder');
  await writeFile(recorder, recordSwitches, { mode: 0o755 });
  const first = await startHost({
    QUELIX_BROWSER: recorder,
    RECORDED_BROWSER: browser,
    RECORDED_SWITCHES: switches,
  });
  await first.end();
  const emptyPage = [emptyWindow, browser, switches, join(home, 'empty-profile')];
  const startEmptyWindow = () => start(emptyPage, env, 'painted');
  await (await startEmptyWindow()).end();

  figure({
    name: 'start to painted page, against an empty page',
    // Measured alternately, so that other load affects both equally.
    value: await median(
      7,
      async () => (await timeOf(startHost)) / (await timeOf(startEmptyWindow)),
    ),
    unit: 'times',
    atMost: 2,
  });
  figure({
    name: "idle host's own memory",
    value: await median(3, async () => {
      const started = await startHost();
      await sleep(5000);
      const megabytes = await residentMegabytes(started.process.pid);
      await started.end();
      return megabytes;
    }),
    unit: 'MB',
    atMost: 120,
  });
  figure({
    name: 'memory of everything, sign-in page shown',
    value: await median(3, async () => {
      const started = await startHost();
      await sleep(5000);
      const megabytes = await sharedOutMegabytes(started.process.pid);
      await started.end();
      return megabytes;
    }),
    unit: 'MB',
    atMost: 300,
  });

  const startWindow = () =>
    openWindow(env.QUELIX_USER_DATA, () =>
      startHost({ QUELIX_TEST_DEBUGGABLE: '1', QUELIX_TEST_CONTROL: '1' }),
    );
  const user = await startWindow();
  await user.signUp();
  await user.leave();
  figure({
    name: 'start to a composer that takes letters',
    value: await median(7, async () => {
      const startedAt = performance.now();
      const window = await startWindow();
      await window.type('tea');
      const time = performance.now() - startedAt;
      await window.leave();
      return time / (await timeOf(startEmptyWindow));
    }),
    unit: 'times',
    atMost: 3,
  });

  const window = await startWindow();
  await window.letAgentWait();
  figure({
    name: 'processor time while an agent waits',
    value: await median(3, async () => {
      const before = await processorSeconds(window.host.process.pid);
      await sleep(10_000);
      return ((await processorSeconds(window.host.process.pid)) - before) * 10;
    }),
    unit: '%',
    // The blinking caret alone takes two.
    atMost: 10,
  });
  await window.leave();
}

/** @param {() => ReturnType<typeof start>} startProgram */
async function timeOf(startProgram) {
  const started = await startProgram();
  await started.end();
  return started.time;
}

/**
 * Starts a Node program and waits until it prints the line.
 * @param {string[]} command
 * @param {NodeJS.ProcessEnv} env
 * @param {string} line
 */
async function start(command, env, line) {
  const startedAt = performance.now();
  const child = spawn(process.execPath, command, { env, stdio: ['ignore', 'pipe', 'inherit'] });
  const gone = once(child, 'exit');
  const deadline = setTimeout(() => child.kill('SIGKILL'), 60_000);
  const lines = createInterface({ input: child.stdout });
  const time = await new Promise((resolve, reject) => {
    lines.on('line', (text) => {
      if (text === line) resolve(performance.now() - startedAt);
    });
    lines.on('close', () => reject(new Error(`${command[0]} ended without printing "${line}"`)));
  });
  clearTimeout(deadline);
  return {
    process: child,
    /** @type {number} */
    time,
    async end() {
      child.kill('SIGTERM');
      await gone;
    },
  };
}
