import { findBrowserPath } from './browser-places.mjs';
import { DesktopError } from './desktop-error.ts';

/** Returns the full path of the Chromium, Chrome or Edge to open windows with. */
export function findBrowser(): string {
  const path = findBrowserPath({ env: process.env, platform: process.platform });
  if (path) return path;

  const setting = process.env.QUELIX_BROWSER;
  throw new DesktopError(
    setting
      ? `The browser set in QUELIX_BROWSER can't be run: ${setting}`
      : 'Quelix needs Chromium, Chrome or Edge, and none of them was found on this computer.',
  );
}
