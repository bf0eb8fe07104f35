import { useQuery, useQueryClient } from '@tanstack/react-query';
import { useEffect, useMemo } from 'react';
import { useHost } from '#page/foundation/host.tsx';
import { accessPool } from './pool-access.ts';

const QUERY_KEY = ['browser-pool'];
/** Used where changes aren't reported. */
const CHECK_MS = 5000;

/** The browsers that the user has connected for agents, always as they are now. */
export function useConnectedBrowsers() {
  const { desktopApi } = useHost();
  const cache = useQueryClient();
  const pool = useMemo(() => accessPool(desktopApi), [desktopApi]);
  const list = useQuery({
    queryKey: QUERY_KEY,
    queryFn: pool.list,
    retry: false,
    refetchInterval: pool.watch ? false : CHECK_MS,
  });
  useEffect(
    () =>
      pool.watch?.((changed) => {
        // The answer to an earlier question is older than this.
        void cache.cancelQueries({ queryKey: QUERY_KEY });
        cache.setQueryData(QUERY_KEY, changed);
      }),
    [pool, cache],
  );
  return { pool, list };
}
