import { useQuery } from '@tanstack/react-query';
import { useEffect, useEffectEvent, useRef, useState } from 'react';
import { useTranslation } from 'react-i18next';
import type { CookieDomain } from '#api/backend.ts';
import { localDelete, localGet, localPost } from '#page/foundation/requests/local-backend.ts';
import { at } from '#page/foundation/requests/paths.ts';
import { reasonOf } from '#page/foundation/requests/service-response.ts';
import { toast } from '#page/kit/components/toaster.tsx';
import { settingsCountsStore } from '#page/settings/index.ts';
import { succeeded } from '../succeeded.ts';
import { type CookieGroup, countCookies } from './cookie-groups.ts';

const NO_DOMAINS: CookieDomain[] = [];
const CHECK_MS = 500;

/** Calls `onChange` when the agents' browser no longer has the same cookies as those saved. */
export function useSavedCookies(onChange: () => void) {
  const { t } = useTranslation();
  const list = useQuery({
    queryKey: ['browser-cookies'],
    async queryFn() {
      const { success, domains } = await localGet('/browser/cookies');
      return success === true && domains ? domains : NO_DOMAINS;
    },
    retry: false,
  });
  const [isOpening, setIsOpening] = useState(false);
  /** A main domain, or "" for all. */
  const [deleting, setDeleting] = useState<string | null>(null);
  const domains = list.data ?? NO_DOMAINS;

  useEffect(() => {
    if (list.data) settingsCountsStore.getState().setCount('cookies', list.data.length);
  }, [list.data]);

  const login = useLoginBrowser(list.data && countCookies(list.data), async (before) => {
    const { data = NO_DOMAINS } = await list.refetch();
    const added = countCookies(data) - before;
    if (added > 0) toast.success(t('layout.cookies-added', { count: added }));
    if (added !== 0) onChange();
  });

  async function remove(name: string, requests: () => Promise<unknown>, texts: Texts) {
    setDeleting(name);
    try {
      await requests();
      toast.success(texts.done);
      onChange();
    } catch (error) {
      toast.error(reasonOf(error, texts.failed));
    }
    await list.refetch();
    setDeleting(null);
  }

  return {
    domains,
    isLoading: list.isFetching,
    loadError: list.error && reasonOf(list.error, t('layout.failed-to-load-cookies')),
    reload: () => void list.refetch(),
    isOpening,
    deleting,

    async openBrowser(): Promise<void> {
      setIsOpening(true);
      try {
        await succeeded(localPost('/browser/login'));
        toast.success(t('layout.browser-opened'));
        await login.follow();
      } catch (error) {
        toast.error(reasonOf(error, t('layout.failed-to-open-browser')));
      }
      setIsOpening(false);
    },
    removeGroup: ({ mainDomain, subdomains }: CookieGroup) =>
      remove(
        mainDomain,
        () =>
          Promise.all(
            subdomains.map(({ domain }) =>
              succeeded(localDelete(at('/browser/cookies/{domain}', { domain }))),
            ),
          ),
        {
          done: t('layout.deleted-cookies-for-domain', { domain: mainDomain }),
          failed: t('layout.failed-to-delete-cookies-for-domain', { domain: mainDomain }),
        },
      ),
    removeAll: () =>
      remove('', () => succeeded(localDelete('/browser/cookies')), {
        done: t('layout.deleted-all-cookies'),
        failed: t('layout.failed-to-delete-all-cookies'),
      }),
  };
}

interface Texts {
  done: string;
  failed: string;
}

/**
 * Follows the window in which the user signs in, even if it was open before this page. `count` is the number
 * of saved cookies, undefined until they have loaded. `onClosed` gets the first count with the window open.
 */
function useLoginBrowser(count: number | undefined, onClosed: (before: number) => Promise<void>) {
  const status = useQuery({
    queryKey: ['browser-login'],
    queryFn: async () => (await localGet('/browser/status'))?.is_open === true,
    retry: false,
    refetchInterval: ({ state }) => (state.data && !state.error ? CHECK_MS : false),
    // The user is in that window now.
    refetchIntervalInBackground: true,
  });
  const isOpen = status.data === true && !status.error;
  const before = useRef<number | null>(null);
  const seen = useEffectEvent((isOpenNow: boolean) => {
    if (isOpenNow) before.current ??= count ?? null;
    if (isOpenNow || before.current === null) return;
    void onClosed(before.current);
    before.current = null;
  });
  const isCounted = count !== undefined;
  // biome-ignore lint/correctness/useExhaustiveDependencies: the window may have been seen before the count.
  useEffect(() => seen(isOpen), [isOpen, isCounted]);
  return { follow: () => status.refetch() };
}
