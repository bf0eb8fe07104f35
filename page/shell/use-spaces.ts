import { useEffect } from 'react';
import { getSpaceStore, useSpaceStore } from '#page/foundation/spaces/space-store.ts';
import { translate } from '#page/foundation/texts/translation.ts';
import { toast } from '#page/kit/components/toaster.tsx';

/**
 * Every user has a Space, which the first sign-in on a computer fetches from the cloud. Without
 * one the user can't do anything, and must be told why.
 */
export function useSpaces(): void {
  const isMissing = useSpaceStore(({ activeSpaceId }) => activeSpaceId === null);
  useEffect(() => {
    if (!isMissing) return;
    let notice: string | number | undefined;
    let isStopped = false;
    async function load(): Promise<void> {
      // Joins the request that the sign-in started. It never fails, but may change nothing.
      await getSpaceStore().hydrateFromServer();
      if (isStopped || getSpaceStore().activeSpaceId) return;
      notice = toast.error(translate('layout.spaces-load-failed'), {
        duration: Number.POSITIVE_INFINITY,
        action: { label: translate('layout.retry'), onClick: () => void load() },
      });
    }
    void load();
    return () => {
      isStopped = true;
      if (notice !== undefined) toast.dismiss(notice);
    };
  }, [isMissing]);
}
