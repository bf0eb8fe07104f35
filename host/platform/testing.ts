import { type Browser, launch } from 'puppeteer-core';
import { browserSwitches } from './browser-process.ts';
import { findBrowser } from './find-browser.ts';

/** Starts a browser without a window, and otherwise like the application does. */
export function launchForTest(
  profileFolder: string,
  { address = 'about:blank', switches = [] as string[] } = {},
): Promise<Browser> {
  return launch({
    executablePath: findBrowser(),
    pipe: true,
    ignoreDefaultArgs: true,
    args: [...browserSwitches(profileFolder), ...switches, '--headless', address],
  });
}
