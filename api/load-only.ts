/**
 * With this parameter a program only loads, and doesn't start. That shows whether a new version can
 * run on this computer.
 */
export const LOAD_ONLY = '--load-only';

export function onlyLoads(): boolean {
  return process.argv.includes(LOAD_ONLY);
}
