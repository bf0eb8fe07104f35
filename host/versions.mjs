import { existsSync, readdirSync } from 'node:fs';
import { join } from 'node:path';

// The start of a checkout needs this before any package is installed, so it must not import any.

const NUMBER = '(?:0|[1-9]\\d*)';
const LABEL = `(?:${NUMBER}|\\d*[A-Za-z-][\\dA-Za-z-]*)`;
const VERSION = new RegExp(`^${NUMBER}\\.${NUMBER}\\.${NUMBER}(?:-${LABEL}(?:\\.${LABEL})*)?$`);

/**
 * Accepts "1.10.0" and "1.10.0-beta.2". Such a text is also safe as the name of a folder.
 * @param {unknown} text
 * @returns {text is string}
 */
export function isVersion(text) {
  return typeof text === 'string' && VERSION.test(text);
}

/**
 * @param {string} version
 * @param {string} other
 */
export function isNewer(version, other) {
  const [labels, otherLabels] = [split(version), split(other)];
  for (let place = 0; place < Math.max(labels.length, otherLabels.length); place++) {
    const order = compareLabels(labels[place], otherLabels[place]);
    if (order !== 0) return order > 0;
  }
  return false;
}

/** @param {string} version */
function split(version) {
  // A release comes after its previews, as this character comes after all that they may have.
  const [, numbers = '', preview = '~'] = version.match(/^([\d.]+)(?:-(.+))?$/) ?? [];
  return [...numbers.split('.'), ...preview.split('.')];
}

/**
 * @param {string | undefined} label
 * @param {string | undefined} other
 */
function compareLabels(label, other) {
  if (label === other) return 0;
  if (label === undefined) return -1;
  if (other === undefined) return 1;
  const [isNumber, isOtherNumber] = [/^\d+$/.test(label), /^\d+$/.test(other)];
  if (isNumber && isOtherNumber) return Number(label) - Number(other);
  if (isNumber !== isOtherNumber) return isNumber ? -1 : 1;
  return label > other ? 1 : -1;
}

/**
 * The program that starts a version, in the folder of its package.
 * @param {string} folder
 */
export function startProgramIn(folder) {
  return join(folder, 'dist', 'host', 'main.js');
}

/**
 * Stands in the folder of every installed version whose page has come up. Without it, the version
 * may be incomplete or broken.
 */
export const OPENED_MARK = 'opened';

/**
 * Returns the newest installed version that is known to open, or null.
 * @param {string} folder
 */
export function findInstalledVersion(folder) {
  /** @type {string | null} */
  let newest = null;
  for (const name of existsSync(folder) ? readdirSync(folder) : []) {
    if (!isVersion(name) || !existsSync(join(folder, name, OPENED_MARK))) continue;
    if (newest === null || isNewer(name, newest)) newest = name;
  }
  return newest;
}
