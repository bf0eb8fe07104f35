/*
 * Plays two browser tabs in one process by loading the module under test twice, and checks that a
 * change in one marks the other's cached list as outdated.
 */
import { afterEach, expect, test, vi } from 'vitest';
import type { CloudTrigger } from '#api/automations.ts';

afterEach(() => vi.unstubAllGlobals());

/** Reaches all others at once. */
class Channel extends EventTarget {
  private static readonly all: Channel[] = [];
  constructor() {
    super();
    Channel.all.push(this);
  }
  postMessage(data: unknown): void {
    for (const other of Channel.all) {
      // Skips the sender, as a real channel does. Dispatching is synchronous, so the test can
      // check the other tab right after the change.
      if (other !== this) other.dispatchEvent(new MessageEvent('message', { data }));
    }
  }
}

async function openTab() {
  // Without this, both imports would return the same module and share one query cache.
  vi.resetModules();
  const { queryClient } = await import('#page/foundation/query-client.ts');
  return { ...(await import('./trigger-queries.ts')), queryClient };
}

test('what the user changes in one tab is loaded again in the others', async () => {
  vi.stubGlobal('BroadcastChannel', Channel);
  vi.stubGlobal('indexedDB', {});
  const [here, there] = [await openTab(), await openTab()];
  const trigger = { id: 1, project_id: 'p', name: 'News' } as CloudTrigger;
  const key = there.triggerKeys.list('p');
  there.queryClient.setQueryData(key, [trigger]);
  expect(there.queryClient.getQueryState(key)?.isInvalidated).toBe(false);
  here.showTrigger({ ...trigger, name: 'Tea' });
  expect(there.queryClient.getQueryState(key)?.isInvalidated).toBe(true);
});
