import { watchFile } from 'node:fs';
import { readFile } from 'node:fs/promises';
import type { CDPSession } from 'puppeteer-core';
import { BACKEND_ENVIRONMENT } from '#api/backend-environment.ts';
import { onlyLoads } from '#api/load-only.ts';
import { deletionsOf } from '#browsers/deleted-cookies.ts';
import { withInternet } from '#loopback/internet-variables.mjs';
import { silenceBrowser } from '../browser-preferences.ts';
import {
  basicSwitches,
  disableFeatures,
  startChromium,
  UNWATCHABLE_FEATURES,
} from '../browser-process.ts';
import { proxySwitches } from '../browser-proxy.ts';
import { dropDeletedCookies, putInCookies } from '../put-in-cookies.ts';
import type { BrowserCookie } from '../views.ts';
import { signIn } from '../windowless-browser.ts';
import { openAgentsPort } from './agents-port.ts';
import { SharedPipe } from './shared-pipe.ts';

const CHECK_MS = 1000;

/**
 * A separate program that runs a browser with a window, which the user's other programs can
 * control. It outlives the application, and ends with its browser.
 */
async function main([executable = '', port = '', profileFolder = '']: string[]): Promise<void> {
  // The browser ends with this process.
  process.once('SIGTERM', () => process.exit(1));
  const { HTTP_PROXY = '' } = withInternet(process.env);
  const proxy = URL.canParse(HTTP_PROXY) ? HTTP_PROXY : null;
  await silenceBrowser(profileFolder);
  const { browser, ended } = await startChromium(
    executable,
    [
      ...basicSwitches(profileFolder),
      disableFeatures(UNWATCHABLE_FEATURES),
      ...proxySwitches(proxy),
      'about:blank',
    ],
    (target) => target.type() === 'browser',
  );
  const control = await browser.target().createCDPSession();
  await signIn(control, proxy);
  await endWithLastPage(control);
  const savedCookies = process.env[BACKEND_ENVIRONMENT.browserCookies] ?? '';
  const dropDeleted = () => dropDeletedCookies(control, savedCookies, profileFolder);
  await dropDeleted();
  // The browser may go on for days, through restarts of the application.
  watchFile(deletionsOf(savedCookies), { interval: CHECK_MS }, () => {
    dropDeleted().catch(() => {});
  });
  await putInCookies(control, await findNewCookies(control, savedCookies));
  const pipe = new SharedPipe(browser, control);
  const opened = await openAgentsPort(Number(port), async () => ({ control, pipe }));
  // The caller would connect to the other program.
  if (opened.port !== Number(port)) throw new Error(`Another program has port ${port}`);
  browser.once('disconnected', opened.close);
  await ended;
}

/** On macOS, the browser would go on without a window. */
async function endWithLastPage(control: CDPSession): Promise<void> {
  const pages = new Set<string>();
  control.on('Target.targetCreated', ({ targetInfo }) => pages.add(targetInfo.targetId));
  control.on('Target.targetDestroyed', ({ targetId }) => {
    pages.delete(targetId);
    if (pages.size === 0) control.send('Browser.close').catch(() => {});
  });
  await control.send('Target.setDiscoverTargets', { discover: true, filter: [{ type: 'page' }] });
}

/**
 * Returns the cookies that the user has saved for the agents, except those that this browser
 * already has.
 */
async function findNewCookies(control: CDPSession, file: string): Promise<BrowserCookie[]> {
  const keyOf = ({ name, domain, path }: BrowserCookie) => JSON.stringify([name, domain, path]);
  try {
    const saved: BrowserCookie[] = JSON.parse(await readFile(file, 'utf8'));
    const { cookies } = await control.send('Storage.getCookies');
    const known = new Set(cookies.map(keyOf));
    return saved.filter((cookie) => !known.has(keyOf(cookie)));
  } catch {
    // There are no saved cookies.
    return [];
  }
}

if (!onlyLoads()) {
  main(process.argv.slice(2)).then(
    () => process.exit(0),
    () => process.exit(1),
  );
}
