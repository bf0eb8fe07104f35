import type { PoolBrowser } from '#api/backend.ts';
import type { DesktopApi } from '#bridge/contract.ts';
import { localDelete, localGet, localPost } from '#page/foundation/requests/local-backend.ts';
import { at } from '#page/foundation/requests/paths.ts';
import { isList } from '#page/foundation/requests/service-response.ts';
import { succeeded } from '../succeeded.ts';

const ANSWER_LIMIT_MS = 3000;

/** No controllable browser answers on the port. */
export class NoBrowser extends Error {}

/** Where the browsers that agents may use are managed. Refusals are thrown, with their reason if known. */
export interface PoolAccess {
  list(): Promise<PoolBrowser[]>;
  /** Resolves with the port of the new browser. */
  launch(): Promise<number>;
  connect(port: number, name: string): Promise<void>;
  /** Also closes the browser, unless the user works in it. */
  remove(browser: PoolBrowser): Promise<void>;
  /** Reports every change. Where it is missing, the list must be polled. */
  watch?(onChange: (browsers: PoolBrowser[]) => void): () => void;
}

export function accessPool(desktopApi: DesktopApi | undefined): PoolAccess {
  return desktopApi ? hostPool(desktopApi) : backendPool;
}

function hostPool(host: DesktopApi): PoolAccess {
  return {
    list: host.getCdpBrowsers,
    launch: async () => (await succeeded(host.launchCdpBrowser())).port,
    async connect(port, name) {
      const signal = AbortSignal.timeout(ANSWER_LIMIT_MS);
      const answer = await fetch(`http://localhost:${port}/json/version`, { signal }).catch(
        () => null,
      );
      if (!answer?.ok) throw new NoBrowser();
      await succeeded(host.addCdpBrowser(port, true, name));
    },
    async remove({ id }) {
      await succeeded(host.removeCdpBrowser(id));
    },
    watch: host.onCdpPoolChanged,
  };
}

const backendPool: PoolAccess = {
  async list() {
    const answer = await localGet('/browser/cdp/list');
    return isList(answer) ? answer : [];
  },
  launch: async () => (await succeeded(localPost('/browser/cdp/launch'))).port ?? 0,
  async connect(port, name) {
    const answer = localPost('/browser/cdp/connect', { port, name }).catch(() => {
      throw new NoBrowser();
    });
    await succeeded(answer);
  },
  async remove({ port }) {
    await succeeded(localDelete(at('/browser/cdp/{port}', { port })));
  },
};
