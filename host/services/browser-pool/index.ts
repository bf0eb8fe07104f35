import { join } from 'node:path';
import { createTurns } from '#api/turns.ts';
import type { CdpBrowserEntry, IpcResult } from '#bridge/records.ts';
import { writeWholeFile } from '#disk/whole-file.ts';
import { findFreePort } from '../backend/free-port.ts';
import type { Service, ServiceContext } from '../service.ts';
import { answersOn, closeBrowser } from './devtools.ts';
import { createEntry, isPort, readEntries } from './entries.ts';
import { launchBrowser } from './launch.ts';

const CHECK_MS = 3000;
const FIRST_PORT = 9224;
const LAST_PORT = 9299;

interface BrowserPoolOptions {
  /** The port of the application's own browser, which nobody may close. */
  ownPort(): number | null;
  /** The script that starts a browser and keeps it. */
  launcher: string;
}

/** The browsers beside the application's own that agents may drive. */
export function createBrowserPool(
  { folders, log, notify }: ServiceContext,
  { ownPort, launcher }: BrowserPoolOptions,
): Service & { start(): Promise<void>; stop(): Promise<void> } {
  let browsers: CdpBrowserEntry[] = [];
  const savingInTurn = createTurns();
  let lastSaving = Promise.resolve();
  let regularCheck: NodeJS.Timeout | undefined;
  let isChecking = false;
  /** Ids of those that did not answer the last check. */
  let silent = new Set<string>();
  let lastPort = FIRST_PORT - 1;
  const searchInTurn = createTurns();

  function change(next: CdpBrowserEntry[]): Promise<void> {
    browsers = next;
    notify('cdp-pool-changed', browsers);
    lastSaving = savingInTurn(() =>
      writeWholeFile(folders.browserPool, JSON.stringify(browsers, null, 2)),
    ).catch((error) => log.error(`[CDP POOL] Could not save the list: ${error}`));
    return lastSaving;
  }

  async function add(
    browser: Omit<CdpBrowserEntry, 'id' | 'addedAt'>,
  ): Promise<IpcResult<{ browser: CdpBrowserEntry }>> {
    if (!isPort(browser.port)) return { success: false, error: 'Invalid port' };
    if (browsers.some(({ port }) => port === browser.port)) {
      return { success: false, error: 'Browser with this port already exists' };
    }
    const entry = createEntry(browser);
    await change([...browsers, entry]);
    return { success: true, browser: entry };
  }

  /** One that misses a single check may only be busy. */
  async function dropEnded(): Promise<void> {
    if (isChecking) return;
    isChecking = true;
    const nowSilent = new Set<string>();
    await Promise.all(
      browsers.map(async ({ id, port }) => {
        // The application's own starts when it is asked.
        if (port !== ownPort() && !(await answersOn(port))) nowSilent.add(id);
      }),
    );
    const left = browsers.filter(({ id }) => !(silent.has(id) && nowSilent.has(id)));
    silent = nowSilent;
    isChecking = false;
    if (left.length < browsers.length) await change(left);
  }

  /** Fresh ports first, then those that are free again. */
  async function findPort(): Promise<number | null> {
    for (const first of [lastPort + 1, FIRST_PORT]) {
      let port = await findFreePort(first);
      while (browsers.some((browser) => browser.port === port)) port = await findFreePort(port + 1);
      if (port > LAST_PORT) continue;
      lastPort = port;
      return port;
    }
    return null;
  }

  async function launch(): Promise<IpcResult<{ port: number; data: CdpBrowserEntry }>> {
    // Searches at the same time would find the same port.
    const port = await searchInTurn(findPort);
    if (!port) {
      return { success: false, error: `No available port in ${FIRST_PORT}-${LAST_PORT}` };
    }
    try {
      await launchBrowser(launcher, port, join(folders.userData, 'profiles', `pool-${port}`));
    } catch (error) {
      return { success: false, error: (error as Error).message };
    }
    const added = await add({ port, isExternal: false, name: `Launched Browser (${port})` });
    return added.success ? { success: true, port, data: added.browser } : added;
  }

  return {
    operations: {
      'get-cdp-browsers': () => browsers,
      'add-cdp-browser': (port, isExternal, name = '') => add({ port, isExternal, name }),
      async 'remove-cdp-browser'(id, closesBrowser = true) {
        const browser = browsers.find((other) => other.id === id);
        if (!browser) return { success: false, error: 'Browser not found' };
        await change(browsers.filter((other) => other !== browser));
        if (closesBrowser && browser.port !== ownPort()) {
          await closeBrowser(browser.port).catch((error: Error) =>
            log.warn(`[CDP POOL] Could not close port ${browser.port}: ${error.message}`),
          );
        }
        return { success: true, browser };
      },
      'launch-cdp-browser': launch,
    },
    /** Takes up the browsers of earlier runs, and keeps watching all of them. */
    async start() {
      if (regularCheck) return;
      regularCheck = setInterval(dropEnded, CHECK_MS);
      try {
        browsers = await readEntries(folders.browserPool);
      } catch (error) {
        log.error(`[CDP POOL] ${(error as Error).message}`);
      }
    },
    /** The browsers go on. */
    async stop() {
      clearInterval(regularCheck);
      await lastSaving;
    },
  };
}
