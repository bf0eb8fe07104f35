import { join } from 'node:path';
import type { BrowserPrograms } from '#browsers/launch.ts';
import { openPool } from '#browsers/pool.ts';
import type { Service, ServiceContext } from './service.ts';

interface BrowserPoolOptions {
  /** The port of the application's own browser, which must not be closed. */
  ownPort(): number | null;
  programs: BrowserPrograms;
}

/** The browsers that agents may control in addition to the application's own. */
export function createBrowserPool(
  { folders, log, notify }: ServiceContext,
  { ownPort, programs }: BrowserPoolOptions,
): Service & { start(): Promise<void>; stop(): Promise<void> } {
  const pool = openPool({
    file: folders.browserPool,
    profiles: join(folders.userData, 'profiles'),
    programs,
    ownPort,
    onChange: (browsers) => notify('cdp-pool-changed', browsers),
    log,
  });
  return {
    operations: {
      'get-cdp-browsers': pool.list,
      'add-cdp-browser': (port, isExternal, name = '') => pool.add({ port, isExternal, name }),
      'remove-cdp-browser': pool.remove,
      'launch-cdp-browser': pool.launch,
    },
    start: pool.start,
    stop: pool.stop,
  };
}
