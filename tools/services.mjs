import { spawn } from 'node:child_process';
import { createServer } from 'node:net';
import { join } from 'node:path';
import { setTimeout as delay } from 'node:timers/promises';
import { fileURLToPath } from 'node:url';

const START_LIMIT_MS = 15_000;

/** @typedef {{ backend: string, cloud: string, end(): Promise<void> }} Services */

/**
 * Starts both standalone services for a plain web page, and waits until they answer.
 * @param {object} options
 * @param {string[]} options.origins Those of the page.
 * @param {number} options.firstPort The cloud's, which must stay the same; the backend has the next
 *   one. 0 takes free ones.
 * @param {string} options.folder Holds everything that they store.
 * @returns {Promise<Services>}
 */
export async function startServices({ origins, firstPort, folder }) {
  const cloudPort = firstPort || (await freePort());
  const backendPort = firstPort ? firstPort + 1 : await freePort();
  const cloud = `http://127.0.0.1:${cloudPort}`;
  const backend = `http://127.0.0.1:${backendPort}`;
  const shared = { ...process.env, QUELIX_PAGE_ORIGINS: origins.join(' ') };
  const programs = [
    start('cloud', {
      ...shared,
      QUELIX_CLOUD_PORT: String(cloudPort),
      QUELIX_CLOUD_DATA: join(folder, 'cloud'),
    }),
    start('agent-backend', {
      ...shared,
      QUELIX_BACKEND_PORT: String(backendPort),
      // The page has no host that could tell it one.
      QUELIX_LOCAL_CAPABILITY: '',
      QUELIX_HOME: join(folder, 'home'),
      QUELIX_DATA: join(folder, 'output'),
    }),
  ];
  async function end() {
    for (const program of programs) program.kill('SIGTERM');
    await Promise.all(programs.map(ended));
  }
  try {
    const early = programs.map((program) =>
      ended(program).then(() => {
        throw new Error('A service could not start');
      }),
    );
    await Promise.race([...early, Promise.all([cloud, backend].map(answers))]);
  } catch (error) {
    await end();
    throw error;
  }
  return { backend, cloud, end };
}

/**
 * @param {string} name
 * @param {NodeJS.ProcessEnv} env
 */
function start(name, env) {
  const file = fileURLToPath(new URL(`../dist/host/${name}.js`, import.meta.url));
  // With the id of the process that they must not outlive.
  return spawn(process.execPath, [file, String(process.pid)], {
    env,
    stdio: ['ignore', 'ignore', 'inherit'],
  });
}

/** @param {import('node:child_process').ChildProcess} program */
async function ended(program) {
  if (program.exitCode !== null || program.signalCode !== null) return;
  await new Promise((resolve) => program.once('exit', resolve));
}

/** @param {string} address */
async function answers(address) {
  const deadline = Date.now() + START_LIMIT_MS;
  while (Date.now() < deadline) {
    const response = await fetch(`${address}/health`).catch(() => null);
    if (response?.ok) return;
    await delay(50);
  }
  throw new Error(`${address} does not answer`);
}

/** @returns {Promise<number>} */
export function freePort() {
  return new Promise((resolve, reject) => {
    const server = createServer().once('error', reject);
    server.listen(0, '127.0.0.1', () => {
      const { port } = /** @type {import('node:net').AddressInfo} */ (server.address());
      server.close(() => resolve(port));
    });
  });
}
