import { readFileSync, realpathSync, statSync } from 'node:fs';
import { basename, join } from 'node:path';

// Plain JavaScript: the set-up script needs it before any package is installed.

/** The scripts that start other programs are short. */
const LONGEST_SCRIPT = 10_000;

/**
 * Whether a browser is installed as a snap, like Ubuntu's Chromium.
 * @param {string} browser Its full path.
 */
export function isSnap(browser) {
  try {
    const place = realpathSync(browser);
    if (basename(place) === 'snap') return true;
    return (
      statSync(place).size < LONGEST_SCRIPT && /\/snap\/bin\//.test(readFileSync(place, 'utf8'))
    );
  } catch {
    return false;
  }
}

/**
 * Returns where a browser can keep profiles that belong into `folder`. A snap may not write to hidden
 * folders of the home folder.
 * @param {string | null | undefined} browser
 * @param {string} folder
 * @param {string} home
 */
export function profilesPlace(browser, folder, home) {
  return browser && isSnap(browser) ? join(home, 'snap/chromium/common', folder) : folder;
}
