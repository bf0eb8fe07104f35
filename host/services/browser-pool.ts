import type { AccountId } from '#api/user.ts';
import { ownedBy } from '#browsers/entries.ts';
import type { BrowserPrograms } from '#browsers/launch.ts';
import { openPool } from '#browsers/pool.ts';
import type { Service, ServiceContext } from './service.ts';

interface BrowserPoolOptions {
  /** The port of the application's own browser, which must not be closed. */
  ownPort(): number | null;
  programs: BrowserPrograms;
  /** Returns the account that is signed in. */
  account(): AccountId;
}

/** The browsers that agents may control in addition to the application's own. */
export function createBrowserPool(
  { folders, log, notify }: ServiceContext,
  { ownPort, programs, account }: BrowserPoolOptions,
): Service & {
  /** Call again when another account has signed in. */
  start(): Promise<void>;
  stop(): Promise<void>;
} {
  const pool = openPool({
    file: folders.browserPool,
    profiles: folders.profiles,
    programs,
    ownPort,
    onChange: (browsers) => notify('cdp-pool-changed', ownedBy(account(), browsers)),
    log,
  });
  return {
    operations: {
      'get-cdp-browsers': () => pool.list(account()),
      'add-cdp-browser': (port, isExternal, name = '') =>
        pool.add(account(), { port, isExternal, name }),
      'remove-cdp-browser': (id, closesBrowser) => pool.remove(account(), id, closesBrowser),
      'launch-cdp-browser': () => pool.launch(account()),
    },
    async start() {
      await pool.list(account());
    },
    stop: pool.stop,
  };
}
