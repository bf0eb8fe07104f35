import { spawn } from 'node:child_process';
import { once } from 'node:events';
import { closeSync, mkdirSync, openSync, readFileSync } from 'node:fs';
import { mkdtemp, readdir, readFile, rm } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { setTimeout as sleep } from 'node:timers/promises';

/** Every process started on the desktop inherits it, and is found by it in the end. */
const mark = 'QUELIX_PRIVATE_DESKTOP';

/**
 * @typedef {object} PrivateDesktop
 * @property {NodeJS.ProcessEnv} env What is started with it runs on this desktop.
 * @property {() => Promise<void>} close Ends everything that still runs on it.
 */

/**
 * A screen, a window manager, a session bus, an open keyring and a home folder of its own: nothing
 * appears on the developer's screen, and neither the own keyring nor the own files are touched. Only
 * on Linux; elsewhere programs run on the desktop that is there.
 * @returns {Promise<PrivateDesktop>}
 */
export async function openPrivateDesktop() {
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
    // In a home without its settings npm would look for a newer npm.
    npm_config_update_notifier: 'false',
  };
  mkdirSync(join(home, 'run'), { mode: 0o700 });
  mkdirSync(join(home, 'tmp'));
  delete env.WAYLAND_DISPLAY;
  delete env.XAUTHORITY;

  const close = async () => {
    await endMarkedProcesses(home);
    await rm(home, { recursive: true, force: true, maxRetries: 5 });
  };
  try {
    const screen = ['-screen', '0', '1600x1000x24', '-nolisten', 'tcp', '-noreset'];
    env.DISPLAY = `:${await start('Xvfb', ['-displayfd', '3', ...screen], env)}`;
    const bus = ['--session', '--nofork', '--nopidfile', '--print-address=3'];
    env.DBUS_SESSION_BUS_ADDRESS = await start('dbus-daemon', bus, env);
    spawn('openbox', [], { env, stdio: 'ignore', detached: true }).unref();
    await openKeyring(env);
    return { env, close };
  } catch (error) {
    await close();
    throw error;
  }
}

/**
 * Starts a service of the desktop, which writes its address to file descriptor 3 once it answers.
 * @param {string} command
 * @param {string[]} parameters
 * @param {NodeJS.ProcessEnv} env
 * @returns {Promise<string>}
 */
async function start(command, parameters, env) {
  const logFile = join(env.HOME ?? '', `${command}.log`);
  const log = openSync(logFile, 'w');
  const service = spawn(command, parameters, {
    env,
    stdio: ['ignore', log, log, 'pipe'],
    // Ctrl+C is for the tests: the desktop outlasts them.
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

/** @param {NodeJS.ProcessEnv} env */
async function openKeyring(env) {
  // It goes on in the background once the keyring is open.
  const keyring = spawn('gnome-keyring-daemon', ['--unlock', '--components=secrets'], {
    env,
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
        // Gone in the meantime.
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
      // Other users' processes can't be read, and are none of ours.
      const environment = await readFile(`/proc/${id}/environ`, 'latin1').catch(() => '');
      return environment.split('\0').includes(`${mark}=${home}`) ? [Number(id)] : [];
    }),
  );
  return marked.flat();
}
