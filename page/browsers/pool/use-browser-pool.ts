/*
 * Supplies the pool settings with the connected browsers, the state of pending work and the
 * operations that change the pool. The list comes from useConnectedBrowsers; each operation calls
 * the pool, brings the list up to date where needed and, except for connect, reports its outcome
 * as a toast. A launch is tracked in the shared mutation cache, whereas removing and closing are
 * tracked in the state of the calling component.
 */
import { useIsMutating, useMutation, useQueryClient } from '@tanstack/react-query';
import { useEffect, useState } from 'react';
import { useTranslation } from 'react-i18next';
import type { PoolBrowser } from '#api/backend.ts';
import { reasonOf } from '#page/foundation/requests/service-response.ts';
import { toast } from '#page/kit/components/toaster.tsx';
import { settingsCountsStore } from '#page/settings/index.ts';
import { useConnectedBrowsers } from './use-connected-browsers.ts';

/**
 * The loading, success and error toasts share one id, so that a launch takes up a single toast.
 */
const LAUNCH_TOAST = { id: 'launch-browser' };
/** Known to the whole page: the user may leave the pool and return meanwhile. */
const LAUNCH = { mutationKey: ['launch-browser'] };

export function useBrowserPool() {
  const { t } = useTranslation();
  const cache = useQueryClient();
  const { pool, list } = useConnectedBrowsers();
  const [removingId, setRemovingId] = useState<string | null>(null);
  const [isClosingAll, setIsClosingAll] = useState(false);
  const browsers = list.data ?? [];

  useEffect(() => {
    // Skipped while there is no data, so that loading or a failed first request isn't recorded as
    // zero browsers.
    if (list.data) settingsCountsStore.getState().setCount('browser-connections', list.data.length);
  }, [list.data]);
  useEffect(() => {
    if (list.error) console.error('Failed to load CDP browsers:', list.error);
  }, [list.error]);

  async function refresh(): Promise<void> {
    // A pool with watch reports its changes into the cached list, so only one without it has to be
    // asked again.
    if (!pool.watch) await list.refetch();
  }

  // A failure ends in a toast and not in a rejection, so callers may ignore the promise. With
  // networkMode 'always' the launch isn't paused while the device is offline.
  const launching = useMutation({
    ...LAUNCH,
    networkMode: 'always',
    async mutationFn() {
      toast.loading(t('layout.launching-browser', { port: '' }), LAUNCH_TOAST);
      try {
        const port = await pool.launch();
        await refresh();
        toast.success(t('layout.browser-launched', { port }), LAUNCH_TOAST);
      } catch (error) {
        toast.error(reasonOf(error, t('layout.failed-to-launch-browser')), LAUNCH_TOAST);
      }
    },
  });

  return {
    browsers,
    isLoading: list.isPending,
    /** Null while there is something to show. */
    loadError:
      list.error && browsers.length === 0
        ? reasonOf(list.error, t('layout.failed-to-load-browsers'))
        : null,
    reload: () => void list.refetch(),
    removingId,
    isClosingAll,

    isLaunching: useIsMutating(LAUNCH) > 0,
    async launch(): Promise<void> {
      // Asks the cache and not the rendered isLaunching, which would still be false for a second
      // click before the next render.
      if (cache.isMutating(LAUNCH) === 0) await launching.mutateAsync();
    },
    /** Throws when the browser can't be added. */
    async connect(port: number): Promise<void> {
      await pool.connect(port, t('layout.external-browser-name', { port }));
      await refresh();
    },
    async remove(browser: PoolBrowser): Promise<void> {
      setRemovingId(browser.id);
      try {
        await pool.remove(browser);
        await refresh();
        toast.success(t('layout.browser-removed'));
      } catch (error) {
        toast.error(reasonOf(error, t('layout.failed-to-remove-browser')));
      }
      setRemovingId(null);
    },
    async closeAll(): Promise<void> {
      setIsClosingAll(true);
      // allSettled lets the other removals finish when one is refused. If 9222 succeeds and 9223
      // fails, the reason of 9223 is what the user gets to read.
      const results = await Promise.allSettled(browsers.map(pool.remove));
      const failed = results.find((result) => result.status === 'rejected');
      await refresh();
      // browsers is still the list from the render that made this function, so the refresh above
      // hasn't emptied it.
      const isOneOpen = browsers.some(({ staysOpen }) => staysOpen);
      if (failed) toast.error(reasonOf(failed.reason, t('layout.failed-to-close-all-browsers')));
      else toast.success(t(`layout.${isOneOpen ? 'removed' : 'closed'}-all-browsers`));
      setIsClosingAll(false);
    },
  };
}
