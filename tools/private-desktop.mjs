import { spawn } from 'node:child_process';
import { once } from 'node:events';
import { chownSync, closeSync, mkdirSync, openSync, readFileSync } from 'node:fs';
import { mkdtemp, readdir, readFile, rm } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { setTimeout as sleep } from 'node:timers/promises';

/** All processes started on the desktop inherit this variable, which identifies them at the end. */
const mark = 'QUELIX_PRIVATE_DESKTOP';

/**
 * @typedef {object} PrivateDesktop
 * @property {NodeJS.ProcessEnv} env What is started with it runs on this desktop.
 * @property {() => Promise<void>} close Ends everything that still runs on it.
 */

/**
 * @typedef {object} User
 * @property {number} uid
 * @property {number} gid
 */

/**
 * Opens a separate desktop with its own screen, window manager, session bus, keyring and home
 * folder. So nothing appears on the developer's screen, and their keyring and files aren't touched.
 * Only works on Linux. Elsewhere, programs run on the usual desktop.
 * @param {User} [user] Whose desktop it is, if not that of whoever runs this.
 * @returns {Promise<PrivateDesktop>}
 */
export async function openPrivateDesktop(user) {
  if (process.platform !== 'linux') return { env: process.env, close: async () => {} };

  const home = await mkdtemp(join(tmpdir(), 'quelix-desktop-'));
  /** @type {NodeJS.ProcessEnv} */
  const env = {
    ...process.env,
    [mark]: home,
    HOME: home,
    TMPDIR: join(home, 'tmp'),
    XDG_CACHE_HOME: join(home, '.cache'),
    XDG_CONFIG_HOME: join(home, '.config'),
    XDG_DATA_HOME: join(home, '.local/share'),
    XDG_RUNTIME_DIR: join(home, 'run'),
    XDG_SESSION_TYPE: 'x11',
    // Without its settings, npm would check for a newer version.
    npm_config_update_notifier: 'false',
  };
  mkdirSync(join(home, 'run'), { mode: 0o700 });
  mkdirSync(join(home, 'tmp'));
  if (user) {
    for (const folder of [home, join(home, 'run'), join(home, 'tmp')]) {
      chownSync(folder, user.uid, user.gid);
    }
  }
  delete env.WAYLAND_DISPLAY;
  delete env.XAUTHORITY;

  const how = { ...user, env };
  const close = async () => {
    await endMarkedProcesses(home);
    await rm(home, { recursive: true, force: true, maxRetries: 5 });
  };
  try {
    const screen = ['-screen', '0', '1600x1000x24', '-nolisten', 'tcp', '-noreset'];
    env.DISPLAY = `:${await start('Xvfb', ['-displayfd', '3', ...screen], how)}`;
    const bus = ['--session', '--nofork', '--nopidfile', '--print-address=3'];
    env.DBUS_SESSION_BUS_ADDRESS = await start('dbus-daemon', bus, how);
    spawn('openbox', [], { ...how, stdio: 'ignore', detached: true }).unref();
    await parkPointer(how);
    await openKeyring(how);
    return { env, close };
  } catch (error) {
    await close();
    throw error;
  }
}

/** @typedef {Partial<User> & { env: NodeJS.ProcessEnv }} How */

/**
 * Starts a desktop service, which writes its address to file descriptor 3 once it is ready.
 * @param {string} command
 * @param {string[]} parameters
 * @param {How} how
 * @returns {Promise<string>}
 */
async function start(command, parameters, how) {
  const logFile = join(how.env.HOME ?? '', `${command}.log`);
  const log = openSync(logFile, 'w');
  const service = spawn(command, parameters, {
    ...how,
    stdio: ['ignore', log, log, 'pipe'],
    // Ctrl+C should only reach the tests, because they still need the desktop to finish.
    detached: true,
  });
  closeSync(log);
  service.unref();

  const pipe = /** @type {import('node:net').Socket} */ (service.stdio[3]);
  let address = '';
  for await (const text of pipe) {
    address += text;
    if (address.includes('\n')) return address.trim();
  }
  throw new Error(`${command} did not start:\n${readFileSync(logFile, 'utf8')}`);
}

/**
 * The pointer stands in the middle of a new screen, where windows open under it. They would take it
 * for one that moves, and a list that a test has just opened would close again.
 * @param {How} how
 */
async function parkPointer(how) {
  await once(spawn('xdotool', ['mousemove', '1599', '999'], { ...how, stdio: 'ignore' }), 'exit');
}

/** @param {How} how */
async function openKeyring(how) {
  // This process ends once the keyring is open, but leaves another one running.
  const keyring = spawn('gnome-keyring-daemon', ['--unlock', '--components=secrets'], {
    ...how,
    stdio: ['pipe', 'ignore', 'ignore'],
    detached: true,
  });
  keyring.stdin.end('tests');
  const [code] = await once(keyring, 'exit');
  if (code !== 0) throw new Error(`gnome-keyring-daemon ended with code ${code}`);
}

/** @param {string} home */
async function endMarkedProcesses(home) {
  for (let attempt = 0; attempt < 100; attempt++) {
    const left = await markedProcesses(home);
    if (left.length === 0) return;
    for (const id of left) {
      try {
        process.kill(id, attempt < 50 ? 'SIGTERM' : 'SIGKILL');
      } catch {
        // It has already ended.
      }
    }
    await sleep(50);
  }
}

/**
 * @param {string} home
 * @returns {Promise<number[]>}
 */
async function markedProcesses(home) {
  const ids = (await readdir('/proc')).filter((name) => /^\d+$/.test(name));
  const marked = await Promise.all(
    ids.map(async (id) => {
      // Other users' processes can't be read, and don't belong to the desktop.
      const read = (/** @type {string} */ file) =>
        readFile(`/proc/${id}/${file}`, 'latin1').catch(() => '');
      const isMarked = (await read('environ')).split('\0').includes(`${mark}=${home}`);
      // Chromium overwrites its environment with its command line.
      const isBrowser = (await read('cmdline')).includes(`--user-data-dir=${home}`);
      return isMarked || isBrowser ? [Number(id)] : [];
    }),
  );
  return marked.flat();
}
