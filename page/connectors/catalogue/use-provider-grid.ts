/*
 * Searches the catalogue one page at a time and returns the query's state plus one merged list of
 * services. The trimmed text must rest for 250 ms before it enters the query key, so typing
 * quickly doesn't send a request per keystroke. The key also holds the email, which keeps accounts
 * apart.
 */
import { useInfiniteQuery } from '@tanstack/react-query';
import { useEffect, useState } from 'react';
import { useAuthStore } from '#page/foundation/account/auth-store.ts';
import {
  CATALOGUE_PAGE_SIZE,
  getCachedGatewayProviders,
  listGatewayProviders,
  uniqueProviders,
} from '../gateway/gateway-client.ts';

const TYPING_PAUSE_MS = 250;

/** The catalogue's services for a search, page by page. A cached first page is shown immediately. */
export function useProviderGrid(search: string, isEnabled: boolean) {
  const email = useAuthStore((state) => state.email);
  const query = useDebounced(search.trim());
  const asked = { pageSize: CATALOGUE_PAGE_SIZE, query };
  const grid = useInfiniteQuery({
    queryKey: ['connectors', email, 'catalogue', query],
    queryFn: ({ pageParam: page }) =>
      listGatewayProviders({ ...asked, page }, { bypassCache: true }),
    initialPageParam: 1,
    // After page 2 of 3 comes 3; after page 3, undefined, which ends the list.
    getNextPageParam: ({ page, total_pages }) => (page < total_pages ? page + 1 : undefined),
    // Dated 0 below, the cached page counts as stale and is still refreshed.
    initialData: () => {
      const known = getCachedGatewayProviders(asked);
      return known && { pages: [known], pageParams: [1] };
    },
    initialDataUpdatedAt: 0,
    enabled: isEnabled,
    retry: false,
  });
  return {
    ...grid,
    providers: uniqueProviders(grid.data?.pages.flatMap(({ providers }) => providers) ?? []),
  };
}

function useDebounced(text: string): string {
  const [debounced, setDebounced] = useState(text);
  useEffect(() => {
    const timer = setTimeout(() => setDebounced(text), TYPING_PAUSE_MS);
    return () => clearTimeout(timer);
  }, [text]);
  return debounced;
}
