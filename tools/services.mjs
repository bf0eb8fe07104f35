import { spawn } from 'node:child_process';
import { randomBytes, randomInt } from 'node:crypto';
import { once } from 'node:events';
import { join } from 'node:path';
import { setTimeout as sleep } from 'node:timers/promises';
import { fileURLToPath } from 'node:url';
import { findBrowserPath } from '../host/platform/browser-places.mjs';
import { findFreePort } from '../loopback/free-port.mjs';
import { withInternet } from '../loopback/internet-variables.mjs';

const START_LIMIT_MS = 15_000;
/** A service that crashes is started again at most once in this time. */
const RECOVERY_PAUSE_MS = 60_000;

/**
 * @typedef {object} Services
 * @property {string} backend
 * @property {string} cloud
 * @property {string} capability What the backend wants to hear from the page.
 * @property {() => Promise<void>} end
 */

/**
 * Starts both standalone services for an ordinary web page, and waits until they answer.
 * @param {object} options
 * @param {string[]} options.origins Those of the page.
 * @param {number} options.firstPort The cloud's, which must stay the same; the backend has the next
 *   one. 0 takes free ones.
 * @param {string} options.folder Holds everything that they store.
 * @param {string} [options.capability] A new one by default.
 * @returns {Promise<Services>}
 */
export async function startServices({
  origins,
  firstPort,
  folder,
  capability = randomBytes(32).toString('base64url'),
}) {
  const cloudPort = firstPort || (await freePort());
  const backendPort = firstPort ? firstPort + 1 : await freePort();
  const cloud = `http://127.0.0.1:${cloudPort}`;
  const backend = `http://127.0.0.1:${backendPort}`;
  const shared = { ...withInternet(process.env), QUELIX_PAGE_ORIGINS: origins.join(' ') };
  const startCloud = () =>
    start('cloud', {
      ...shared,
      QUELIX_CLOUD_PORT: String(cloudPort),
      QUELIX_CLOUD_DATA: join(folder, 'cloud'),
    });
  const startBackend = () =>
    start(
      'agent-backend',
      {
        ...shared,
        QUELIX_BACKEND_PORT: String(backendPort),
        QUELIX_HOME: join(folder, 'home'),
        QUELIX_DATA: join(folder, 'output'),
        QUELIX_SERVER_URL: cloud,
        QUELIX_BROWSER: findBrowserPath(process) ?? '',
      },
      { capability },
    );
  const programs = { cloud: startCloud(), backend: startBackend() };
  let isEnding = false;
  async function end() {
    isEnding = true;
    for (const program of Object.values(programs)) program.kill('SIGTERM');
    await Promise.all(Object.values(programs).map(ended));
  }
  try {
    const early = Object.values(programs).map((program) =>
      ended(program).then(() => {
        throw new Error('A service could not start');
      }),
    );
    await Promise.race([...early, Promise.all(Object.values(programs).map(listens))]);
  } catch (error) {
    await end();
    throw error;
  }

  /**
   * @param {keyof typeof programs} name
   * @param {typeof startCloud} startAgain
   */
  async function recover(name, startAgain) {
    let lastStart = Number.NEGATIVE_INFINITY;
    for (;;) {
      await ended(programs[name]);
      if (isEnding) return;
      console.error('A service ended unexpectedly. It is started again.');
      await sleep(Math.max(0, lastStart + RECOVERY_PAUSE_MS - Date.now()), null, { ref: false });
      if (isEnding) return;
      programs[name] = startAgain();
      lastStart = Date.now();
    }
  }
  void recover('cloud', startCloud);
  void recover('backend', startBackend);
  return { backend, cloud, capability, end };
}

/**
 * @param {string} name
 * @param {NodeJS.ProcessEnv} env
 * @param {object} [secrets]
 */
function start(name, env, secrets = {}) {
  const file = fileURLToPath(new URL(`../dist/host/${name}.js`, import.meta.url));
  // The services end when the process with this id does.
  const program = spawn(process.execPath, [file, String(process.pid)], {
    env,
    stdio: ['pipe', 'pipe', 'inherit'],
  });
  // The program may end before it has read its input.
  program.stdin.on('error', () => {});
  program.stdin.end(JSON.stringify(secrets));
  return program;
}

/** @param {import('node:child_process').ChildProcess} program */
async function ended(program) {
  if (program.exitCode !== null || program.signalCode !== null) return;
  await new Promise((resolve) => program.once('exit', resolve));
}

/**
 * Waits for the program's own message, because another program could answer on its port.
 * @param {import('node:child_process').ChildProcess} program
 */
async function listens(program) {
  const timeout = AbortSignal.timeout(START_LIMIT_MS);
  await once(/** @type {import('node:stream').Readable} */ (program.stdout), 'data', {
    signal: timeout,
  });
}

/**
 * Finds a port below those that systems give to connections, any of which could take it before the
 * caller does.
 */
export function freePort() {
  return findFreePort(randomInt(20_000, 32_000));
}
