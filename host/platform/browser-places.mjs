import { accessSync, constants, statSync } from 'node:fs';
import { join } from 'node:path';
import { isSnap } from '../../browsers/snap.mjs';

// Plain JavaScript: the set-up script needs it before any package is installed.

/**
 * In order of preference. Ubuntu's `chromium-browser` may only be a script that tells how to
 * install it.
 */
const names = {
  linux: [
    'chromium',
    'google-chrome-stable',
    'google-chrome',
    'microsoft-edge-stable',
    'microsoft-edge',
    'chromium-browser',
  ],
  darwin: ['chromium', 'google-chrome', 'microsoft-edge'],
  win32: ['chrome.exe', 'msedge.exe', 'chromium.exe'],
};

/**
 * Returns the Chromium, Chrome or Edge to open windows with, or null. If `QUELIX_BROWSER` (a path, or
 * a name on the PATH) is set, only that one is considered, so that a mistake in it gets noticed.
 * @param {{ env: NodeJS.ProcessEnv, platform: string }} machine
 * @returns {string | null}
 */
export function findBrowserPath({ env, platform }) {
  const folders = (env.PATH ?? env.Path ?? '')
    .split(platform === 'win32' ? ';' : ':')
    .filter((folder) => folder !== '');
  /** @param {string} name */
  const onPath = (name) => folders.map((folder) => join(folder, name));

  const setting = env.QUELIX_BROWSER;
  if (setting) {
    const candidates = /[\\/]/.test(setting) ? [setting] : onPath(setting);
    return candidates.find(isProgram) ?? null;
  }
  const known = platform === 'darwin' || platform === 'win32' ? names[platform] : names.linux;
  const found = [...known.flatMap(onPath), ...usualPlaces(env, platform)].filter(isProgram);
  // A snap may write to few places, and other browsers to all that Quelix uses.
  return found.find((browser) => !isSnap(browser)) ?? found[0] ?? null;
}

/**
 * @param {NodeJS.ProcessEnv} env
 * @param {string} platform
 */
function usualPlaces(env, platform) {
  if (platform === 'win32') {
    const folders = [env.ProgramFiles, env['ProgramFiles(x86)'], env.LOCALAPPDATA];
    return ['Google/Chrome', 'Microsoft/Edge', 'Chromium'].flatMap((product) =>
      folders.flatMap((folder) =>
        folder
          ? ['chrome.exe', 'msedge.exe'].map((file) => join(folder, product, 'Application', file))
          : [],
      ),
    );
  }
  if (platform === 'darwin') {
    const folders = ['/Applications', ...(env.HOME ? [join(env.HOME, 'Applications')] : [])];
    return ['Google Chrome', 'Chromium', 'Microsoft Edge'].flatMap((product) =>
      folders.map((folder) => join(folder, `${product}.app`, 'Contents/MacOS', product)),
    );
  }
  // Programs started from a desktop menu may get a short PATH.
  return [
    '/usr/bin/chromium',
    '/opt/google/chrome/chrome',
    '/opt/microsoft/msedge/msedge',
    '/snap/bin/chromium',
  ];
}

/** @param {string} path */
function isProgram(path) {
  try {
    accessSync(path, constants.X_OK);
    return statSync(path).isFile();
  } catch {
    return false;
  }
}
