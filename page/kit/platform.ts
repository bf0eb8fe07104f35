import type { DesktopPlatform } from '#bridge/records.ts';

/** Recognises the operating system from the platform name of the host or browser. */
export function normalizePlatform(value: unknown): DesktopPlatform {
  if (typeof value !== 'string') return 'linux';
  const platform = value.toLowerCase();
  // Must come first, because "darwin" contains "win".
  if (platform === 'darwin' || platform.includes('mac')) return 'darwin';
  return platform.includes('win') ? 'win32' : 'linux';
}

/** Asks the browser, which runs on the host's computer and answers synchronously. */
export function detectPlatform(): DesktopPlatform {
  return normalizePlatform(navigator.platform);
}
