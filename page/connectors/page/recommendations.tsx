/*
 * Offers a few gateway services as buttons and hands the chosen one to the parent, which opens or
 * adds it. The services are picked from one page of the provider catalogue, which is fetched only
 * if there is a gateway and the section has not been dismissed. A dismissal is stored as text and
 * read at the next mount, so the section stays away. As long as there are no buttons, placeholders
 * or a short text take their place.
 */
import { useQuery } from '@tanstack/react-query';
import { Plus, X } from 'lucide-react';
import { useState } from 'react';
import { useTranslation } from 'react-i18next';
import type { GatewayProvider } from '#api/connector-gateway.ts';
import { useAuthStore } from '#page/foundation/account/auth-store.ts';
import { keepText, readKeptText } from '#page/foundation/kept-text.ts';
import { FOCUS_RING_CLASS, joinClassNames } from '#page/kit/components/class-names.ts';
import { IconButton } from '#page/kit/components/icon-button.tsx';
import { Placeholder } from '#page/kit/components/placeholder.tsx';
import { ConnectorIcon } from '../display/connector-icon.tsx';
import { recommendProviders } from '../gateway/find-provider.ts';
import { CATALOGUE_PAGE_SIZE, listGatewayProviders } from '../gateway/gateway-client.ts';
import { gatewayProviderName } from '../gateway/gateway-provider.ts';
import type { ConnectorLists } from './use-connector-rows.ts';

/**
 * Only the exact text `true` under this key counts as dismissed. Another key would bring the
 * section back for everyone who had closed it.
 */
const DISMISSED_KEY = 'quelix.connectors.recommendations-dismissed.v1';

interface RecommendationsProps extends Pick<ConnectorLists, 'hasGateway' | 'isGatewayKnown'> {
  onChoose: (provider: GatewayProvider) => void;
}

/** A few services that the user may want to connect. */
export function Recommendations({ hasGateway, isGatewayKnown, onChoose }: RecommendationsProps) {
  const { t } = useTranslation();
  // Passed as a function, so the stored text is read on the first render only.
  const [isDismissed, setIsDismissed] = useState(() => readKeptText(DISMISSED_KEY) === 'true');
  const email = useAuthStore((state) => state.email);
  // The email is part of the key, so that one account does not see what was cached for another.
  const { data, isLoading } = useQuery({
    queryKey: ['connectors', email, 'recommendations'],
    // The selection happens inside the query, so the cache holds just the recommended services and
    // renders do not repeat the work.
    queryFn: async () => {
      const { providers } = await listGatewayProviders({ pageSize: CATALOGUE_PAGE_SIZE });
      return recommendProviders(providers);
    },
    enabled: hasGateway && !isDismissed,
    retry: false,
  });
  // Placed after the hooks, which must run on every render.
  if (isDismissed) return null;

  // The state hides the section at once, the stored text does so on later visits.
  function dismiss(): void {
    setIsDismissed(true);
    keepText(DISMISSED_KEY, 'true');
  }
  // `data` may still hold cached services while the query is disabled, so `hasGateway` is checked
  // here as well. Without a gateway or an answer the list is empty.
  const providers = (hasGateway && data) || [];
  // Until it is known whether there is a gateway, `hasGateway` says nothing final, so placeholders
  // are shown instead of the text that it is unavailable. A failed request is not retried: both
  // parts are then false, and the `no-recommended` text appears.
  const isWaiting = !isGatewayKnown || isLoading;
  return (
    <section
      aria-label={t('connectors.recommended')}
      className="relative flex flex-col gap-ds-12 rounded-card bg-ds-neutral-default-default p-ds-16"
    >
      <div className="pe-8">
        <h2 className="font-semibold text-ds-ink-default-default text-ds-text-base">
          {t('connectors.recommended')}
        </h2>
        <p className="text-ds-ink-muted-default text-ds-text-meta">
          {t('connectors.recommendations-description')}
        </p>
      </div>
      <IconButton
        label={t('connectors.dismiss-recommendations')}
        className="absolute end-2 top-2"
        onClick={dismiss}
      >
        <X aria-hidden />
      </IconButton>
      <div className="flex flex-wrap gap-ds-8">
        {providers.map((provider) => (
          <button
            key={provider.service}
            type="button"
            onClick={() => onChoose(provider)}
            className={joinClassNames(
              'flex h-9 max-w-full cursor-pointer items-center gap-ds-8 rounded-full bg-ds-neutral-subtle-default px-ds-12 font-medium text-ds-ink-default-default text-ds-text-base hover:bg-ds-neutral-subtle-hover',
              FOCUS_RING_CLASS,
            )}
          >
            <ConnectorIcon source="open" iconUrl={provider.iconUrl} />
            <span className="truncate">{gatewayProviderName(provider)}</span>
            <Plus aria-hidden className="size-icon-sm text-ds-ink-muted-default" />
          </button>
        ))}
        {providers.length === 0 && isWaiting && <PlaceholderChips />}
        {providers.length === 0 && !isWaiting && (
          <p className="text-ds-ink-muted-default text-ds-text-base">
            {t(hasGateway ? 'connectors.no-recommended' : 'connectors.gateway-unavailable')}
          </p>
        )}
      </div>
    </section>
  );
}

/**
 * Six blocks with the same height as the real buttons, `h-9`, so that a line keeps its height when
 * they are replaced.
 */
function PlaceholderChips() {
  return Array.from({ length: 6 }, (_, index) => (
    // biome-ignore lint/suspicious/noArrayIndexKey: all are alike.
    <Placeholder key={index} className="h-9 w-28 rounded-full bg-ds-neutral-subtle-default" />
  ));
}
