/*
 * Reads the Codex subscription status of the signed-in email from the desktop host and caches it
 * per email. The host's change event and `reloadCodexStatus` both cause a new read. A failed host
 * call becomes a status of its own instead of a query error.
 */
import { useQuery } from '@tanstack/react-query';
import { useEffect } from 'react';
import type { CodexSubscriptionStatus } from '#bridge/records.ts';
import { useAuthStore } from '#page/foundation/account/auth-store.ts';
import { getHost, useHost } from '#page/foundation/host.tsx';
import { queryClient } from '#page/foundation/query-client.ts';

const NOT_CONNECTED: CodexSubscriptionStatus = {
  connected: false,
  status: 'not_connected',
  account_label: null,
  expires_at: null,
  last_error_code: null,
};
/**
 * Counts as not connected too, but the error code tells a failed read from a real absence.
 */
const UNKNOWN = { ...NOT_CONNECTED, last_error_code: 'status_unavailable' };

/** Whether the user is signed in with a subscription, which the host knows. */
export function useCodexStatus(): CodexSubscriptionStatus {
  const { desktopIpc } = useHost();
  const email = useAuthStore((state) => state.email);
  const { data, refetch } = useQuery({
    queryKey: ['codex-subscription', email],
    queryFn: () => readStatus(email),
    retry: false,
  });
  useEffect(() => {
    // Kept in a variable because `off` must get the same function as `on`.
    const ask = () => void refetch();
    desktopIpc?.on('subscription-auth:codex-status-changed', ask);
    return () => desktopIpc?.off('subscription-auth:codex-status-changed', ask);
  }, [desktopIpc, refetch]);
  // Until the first answer arrives, even a connected user counts as not connected.
  return data ?? NOT_CONNECTED;
}

/**
 * The key is only a prefix, so it matches the cached statuses of all emails.
 */
export function reloadCodexStatus(): Promise<void> {
  return queryClient.invalidateQueries({ queryKey: ['codex-subscription'] });
}

async function readStatus(email: string | null): Promise<CodexSubscriptionStatus> {
  const { desktopApi } = getHost();
  if (!email || !desktopApi) return NOT_CONNECTED;
  try {
    return await desktopApi.codexSubscriptionStatus(email);
  } catch (error) {
    console.error('Failed to load Codex subscription status:', error);
    return UNKNOWN;
  }
}
