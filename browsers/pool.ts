import { join } from 'node:path';
import type { PoolBrowser } from '#api/backend.ts';
import { createTurns } from '#api/turns.ts';
import type { AccountId } from '#api/user.ts';
import { writeWholeFile } from '#disk/whole-file.ts';
import { findFreePort } from '#loopback/free-port.mjs';
import { claimCookies, claimProfiles, cookiesOf, profilesOf } from './account-places.ts';
import { answersOn, type BrowserVersion, closeBrowser, isUsersOwn } from './devtools.ts';
import { createEntry, isPort, ownedBy, takeUpEntries } from './entries.ts';
import { type BrowserPrograms, launchBrowser } from './launch.ts';

const CHECK_MS = 3000;
const FIRST_PORT = 9224;
const LAST_PORT = 9299;

type Result<Details> = ({ success: true } & Details) | { success: false; error: string };

interface PoolOptions {
  /** The file that stores the list. */
  file: string;
  /** Holds each account's profiles of launched browsers. */
  profiles: string;
  programs: BrowserPrograms;
  /** The port of the application's own browser, which must not be closed. */
  ownPort?(): number | null;
  /** Gets those of all accounts. */
  onChange?(browsers: PoolBrowser[]): void;
  log?: Record<'warn' | 'error', (text: string) => void>;
}

export type Pool = ReturnType<typeof openPool>;

/**
 * The browsers that agents may control in addition to the application's own. Each account has its
 * own, because its sites are open there.
 */
export function openPool({
  file,
  profiles,
  programs,
  ownPort = () => null,
  onChange,
  log = console,
}: PoolOptions) {
  let browsers: PoolBrowser[] = [];
  const savingInTurn = createTurns();
  let lastSaving = Promise.resolve();
  let started: Promise<void> | undefined;
  let regularCheck: NodeJS.Timeout | undefined;
  let isChecking = false;
  /** The ids of browsers that didn't answer the last check. */
  let silent = new Set<string>();
  let lastPort = FIRST_PORT - 1;
  const searchInTurn = createTurns();

  function change(next: PoolBrowser[]): Promise<void> {
    browsers = next;
    onChange?.(browsers);
    lastSaving = savingInTurn(() => writeWholeFile(file, JSON.stringify(browsers, null, 2))).catch(
      (error) => log.error(`[CDP POOL] Could not save the list: ${error}`),
    );
    return lastSaving;
  }

  /** What is from before accounts were told apart belongs to the first one that asks. */
  async function startFor(account: AccountId): Promise<void> {
    await start();
    if (account === null) return;
    await claimProfiles(profiles, account);
    await claimCookies(programs.cookies, account);
    if (ownedBy(null, browsers).length === 0) return;
    await change(browsers.map((browser) => ({ account, ...browser })));
  }

  async function add(
    account: AccountId,
    browser: Omit<PoolBrowser, 'id' | 'addedAt' | 'account'>,
  ): Promise<Result<{ browser: PoolBrowser }>> {
    await startFor(account);
    if (!isPort(browser.port)) return { success: false, error: 'Invalid port' };
    const staysOpen = await isUsersOwn(browser.port);
    if (ownedBy(account, browsers).some(({ port }) => port === browser.port)) {
      return { success: false, error: 'Browser with this port already exists' };
    }
    const entry = createEntry({
      ...browser,
      ...(staysOpen && { staysOpen }),
      ...(account !== null && { account }),
    });
    await change([...browsers, entry]);
    return { success: true, browser: entry };
  }

  async function remove(
    account: AccountId,
    id: string,
    closesBrowser = true,
  ): Promise<Result<{ browser: PoolBrowser }>> {
    await startFor(account);
    const browser = ownedBy(account, browsers).find((other) => other.id === id);
    if (!browser) return { success: false, error: 'Browser not found' };
    await change(browsers.filter((other) => other !== browser));
    if (closesBrowser && browser.port !== ownPort()) {
      await closeBrowser(browser.port).catch((error: Error) =>
        log.warn(`[CDP POOL] Could not close port ${browser.port}: ${error.message}`),
      );
    }
    return { success: true, browser };
  }

  /** A browser that misses a single check may just be busy. */
  async function dropEnded(): Promise<void> {
    if (isChecking) return;
    isChecking = true;
    const nowSilent = new Set<string>();
    await Promise.all(
      browsers.map(async ({ id, port }) => {
        // The application's own browser isn't running until someone needs it.
        if (port !== ownPort() && !(await answersOn(port))) nowSilent.add(id);
      }),
    );
    const left = browsers.filter(({ id }) => !(silent.has(id) && nowSilent.has(id)));
    silent = nowSilent;
    isChecking = false;
    if (left.length < browsers.length) await change(left);
  }

  /** Prefers ports that haven't been used yet. */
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

  /** `data` is what the browser tells about itself. */
  async function launch(
    account: AccountId,
  ): Promise<Result<{ port: number; data: BrowserVersion }>> {
    await startFor(account);
    // Simultaneous searches would find the same port.
    const port = await searchInTurn(findPort);
    if (!port) {
      return { success: false, error: `No available port in ${FIRST_PORT}-${LAST_PORT}` };
    }
    let data: BrowserVersion;
    try {
      const own = { ...programs, cookies: cookiesOf(programs.cookies, account) };
      const profile = join(profilesOf(profiles, account), `pool-${port}`);
      data = (await launchBrowser(own, port, profile)).version;
    } catch (error) {
      return { success: false, error: (error as Error).message };
    }
    const added = await add(account, {
      port,
      isExternal: false,
      name: `Launched Browser (${port})`,
    });
    return added.success ? { success: true, port, data } : added;
  }

  /** Restores the list from earlier runs, and starts checking its browsers regularly. */
  function start(): Promise<void> {
    started ??= takeUp();
    return started;
  }

  async function takeUp(): Promise<void> {
    regularCheck = setInterval(dropEnded, CHECK_MS);
    try {
      browsers = await takeUpEntries(file);
    } catch (error) {
      log.error(`[CDP POOL] ${(error as Error).message}`);
    }
  }

  return {
    async list(account: AccountId): Promise<PoolBrowser[]> {
      await startFor(account);
      return ownedBy(account, browsers);
    },
    add,
    remove,
    launch,
    /** Stops checking. The browsers keep running. */
    async stop(): Promise<void> {
      clearInterval(regularCheck);
      await lastSaving;
    },
  };
}
