import { posix, win32 } from 'node:path';

// The start of a checkout needs this before any package is installed, so it must not import any.

/**
 * @typedef {object} Machine
 * @property {NodeJS.Platform} platform
 * @property {NodeJS.ProcessEnv} env
 * @property {string} home
 * @property {string | null} [userDataFolder] Replaces the platform's usual folder.
 */

/**
 * Returns the folder for accounts, the window's state and installed versions.
 * @param {Machine} machine
 */
export function findUserData({ platform, env, home, userDataFolder }) {
  if (userDataFolder) return userDataFolder;
  if (platform === 'win32') {
    return win32.join(env.APPDATA || win32.join(home, 'AppData', 'Roaming'), 'Quelix');
  }
  if (platform === 'darwin') return posix.join(home, 'Library', 'Application Support', 'Quelix');
  return posix.join(env.XDG_CONFIG_HOME || posix.join(home, '.config'), 'quelix');
}
