import { useQuery } from '@tanstack/react-query';
import { useEffect, useEffectEvent, useState } from 'react';
import { useTranslation } from 'react-i18next';
import type { GatewayProvider } from '#api/connector-gateway.ts';
import { toSafeHttpUrl } from '#page/foundation/tabs/browser-address.ts';
import { toast } from '#page/kit/components/toaster.tsx';
import { startGatewayOAuth } from '../gateway/gateway-client.ts';
import { isGatewayProviderConnected } from '../gateway/gateway-provider.ts';
import { providerQuery } from '../gateway/provider-query.ts';
import { openSignInPage } from '../open-sign-in-page.ts';

/** The id of the toast that shows how connecting goes; each new state replaces the last. */
export const INSTALLATION_NOTICE = 'connector-installation';

const POLL_MS = 1500;
const LIMIT_MS = 5 * 60_000;

interface SignInOptions {
  onConnected: (provider: GatewayProvider) => void;
  /** The user hasn't come back from the service's page. */
  onTimeout: () => void;
}

/**
 * The service as it is, and a sign-in on its own page. That page doesn't report back, so until the service
 * is connected it is looked up again and again.
 */
export function useGatewaySignIn(service: string, { onConnected, onTimeout }: SignInOptions) {
  const { t } = useTranslation();
  const [startedAt, setStartedAt] = useState<number>();
  const isWaiting = startedAt !== undefined;
  const { data, error, isLoading, dataUpdatedAt } = useQuery({
    ...providerQuery(service),
    refetchInterval: isWaiting && POLL_MS,
    // The user is on the other page.
    refetchIntervalInBackground: true,
  });

  const isConnected =
    isWaiting && dataUpdatedAt > startedAt && Boolean(data && isGatewayProviderConnected(data));
  const finish = useEffectEvent(() => {
    setStartedAt(undefined);
    if (data) onConnected(data);
  });
  useEffect(() => {
    if (isConnected) finish();
  }, [isConnected]);

  const giveUp = useEffectEvent(() => {
    setStartedAt(undefined);
    onTimeout();
  });
  useEffect(() => {
    if (startedAt === undefined) return;
    const timer = setTimeout(giveUp, LIMIT_MS);
    return () => clearTimeout(timer);
  }, [startedAt]);

  async function signIn(provider: GatewayProvider): Promise<void> {
    const { authorizationUrl = '' } = await startGatewayOAuth(provider);
    const address = toSafeHttpUrl(authorizationUrl);
    if (!address) throw new Error(t('connectors.no-authorization-url'));
    await openSignInPage(address);
    toast(t('connectors.authorization-started'), { id: INSTALLATION_NOTICE });
    setStartedAt(Date.now());
  }
  return { provider: data, error, isLoading, isWaiting, signIn };
}
