/*
 * Starts the built application with a shell that prints 100 MB, and measures from inside its page
 * how fast and how completely the output arrives. The host runs as a child process with its own
 * home and user data folder. Once it logs that the page is painted, the debugging port is read
 * from the profile and Puppeteer connects to it. Each run then opens one terminal in the page and
 * returns its byte count, its longest wait and its duration.
 */
import { spawn } from 'node:child_process';
import { once } from 'node:events';
import { mkdtemp, readFile, writeFile } from 'node:fs/promises';
import { join, resolve } from 'node:path';
import { createInterface } from 'node:readline';
import { connect } from 'puppeteer-core';
import type { DesktopApi } from '#bridge/contract.ts';
import type { Bench } from '../../bench.mjs';

const BYTES = 100_000_000;

/** Prints a huge amount of output, then ends. */
const CHATTY_SHELL = `#!/bin/sh
stty -onlcr
yes 'The quick brown fox jumps over the lazy dog and never looks back' | head -c ${BYTES}
`;

/**
 * Runs a shell that prints as fast as it can. All of its output must reach the page, which must
 * stay responsive.
 */
export async function measure({ env, figure, median }: Bench): Promise<void> {
  const home = await mkdtemp(join(env.HOME ?? '', 'terminal-'));
  const userData = join(home, 'user-data');
  const shell = join(home, 'shell');
  await writeFile(shell, CHATTY_SHELL, { mode: 0o755 });

  // npm runs scripts in the project's folder.
  const host = spawn(process.execPath, [resolve('dist/host/main.js')], {
    env: {
      ...env,
      HOME: home,
      QUELIX_USER_DATA: userData,
      QUELIX_TEST_DEBUGGABLE: '1',
      SHELL: shell,
    },
    stdio: ['ignore', 'pipe', 'inherit'],
  });
  // Listens from the beginning, because an exit that happens before the listener is added would
  // never be noticed and the wait at the end would not return.
  const gone = once(host, 'exit');
  try {
    for await (const line of createInterface({ input: host.stdout })) {
      if (line.includes('[WINDOW] Page painted')) break;
    }
    const portFile = join(userData, 'profiles/window/DevToolsActivePort');
    // The browser writes its port on the first line of this file, and more lines follow.
    const [port] = (await readFile(portFile, 'utf8')).split('\n');
    // One call into the page lasts as long as a whole run, so the protocol's time limit is turned
    // off.
    const browser = await connect({
      browserURL: `http://127.0.0.1:${port}`,
      defaultViewport: null,
      protocolTimeout: 0,
    });
    const [page] = await browser.pages();
    if (!page) throw new Error('The application shows no page');

    let lost = 0;
    let longestWait = 0;
    const seconds = await median(3, async () => {
      const run = await page.evaluate(listenToTerminal);
      // Takes the worst of the runs, not the median. Surplus bytes count as well: 100,000,010
      // received gives 10, just like 99,999,990.
      lost = Math.max(lost, Math.abs(BYTES - run.bytes));
      longestWait = Math.max(longestWait, run.longestWait);
      return run.seconds;
    });
    await browser.disconnect();

    figure({ name: 'terminal prints 100 MB', value: seconds, unit: 's', atMost: 15 });
    figure({ name: 'bytes lost of them', value: lost, unit: 'bytes', atMost: 0 });
    figure({
      name: 'longest wait of the page meanwhile',
      value: longestWait,
      unit: 'ms',
      atMost: 100,
    });
  } finally {
    host.kill('SIGTERM');
    await gone;
  }
}

/** Runs in the page. */
async function listenToTerminal() {
  // Only this function's source text is sent to the page, so it can't use constants or imports of
  // this module. The type is gone by then.
  const { desktopApi } = globalThis as unknown as { desktopApi: DesktopApi };
  const id = crypto.randomUUID();
  const startedAt = performance.now();
  let bytes = 0;
  let longestWait = 0;
  let lastTurn = startedAt;
  // The timer fires as often as the page allows. When other work blocks the page for 80 ms, the
  // next turn comes that much later and the gap is recorded.
  const turns = setInterval(() => {
    const now = performance.now();
    longestWait = Math.max(longestWait, now - lastTurn);
    lastTurn = now;
  });
  const stopListening = desktopApi.onTerminalData((output) => {
    // The shell prints plain ASCII and leaves line ends as they are, so the length equals the
    // number of bytes.
    if (output.id === id) bytes += output.data.length;
  });
  // Both listeners are in place before the terminal is created, so neither early output nor a
  // quick exit is missed.
  const exit = new Promise<void>((resolve) => {
    const stop = desktopApi.onTerminalExit((end) => {
      if (end.id !== id) return;
      stop();
      resolve();
    });
  });
  const answer = await desktopApi.terminalCreate({ id });
  if (!answer.success) throw new Error(answer.error);
  await exit;
  // Output that comes after the exit message is no longer counted and shows up as lost.
  stopListening();
  clearInterval(turns);
  return { bytes, longestWait, seconds: (performance.now() - startedAt) / 1000 };
}
