import { fill, texts } from '#host/texts/index.ts';
import { findBrowserPath } from './browser-places.mjs';
import { DesktopError } from './desktop-error.ts';

/** Returns the full path of the Chromium, Chrome or Edge to open windows with. */
export function findBrowser(): string {
  const path = findBrowserPath({ env: process.env, platform: process.platform });
  if (path) return path;

  const setting = process.env.QUELIX_BROWSER;
  throw new DesktopError(setting ? fill(texts.brokenBrowserSetting, setting) : texts.noBrowser);
}
