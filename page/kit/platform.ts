import type { DesktopPlatform } from '#bridge/records.ts';

/** The operating system that a platform text of host or browser stands for. */
export function normalizePlatform(value: unknown): DesktopPlatform {
  if (typeof value !== 'string') return 'linux';
  const platform = value.toLowerCase();
  // First, as "darwin" contains "win" too.
  if (platform === 'darwin' || platform.includes('mac')) return 'darwin';
  return platform.includes('win') ? 'win32' : 'linux';
}

/** The window runs on the host's computer, so the browser's word is as good and needs no waiting. */
export function detectPlatform(): DesktopPlatform {
  return normalizePlatform(navigator.platform);
}
