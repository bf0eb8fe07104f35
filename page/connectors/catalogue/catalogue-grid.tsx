/*
 * Draws the catalogue as one grid, with the gateway's services first and the matching built-in
 * connectors after them. The search goes to useProviderGrid for the services, while the built-in
 * ones are filtered here by name. Both kinds end up in the same card, and choosing one passes its
 * catalogue id to the parent. A marker below the cards fetches the next page as it comes into
 * view, for as long as there is one. Banners, skeletons and empty states follow from the flags of
 * the paged query.
 */
import { BadgeCheck, ChevronRight, Plus } from 'lucide-react';
import { type ReactNode, useEffect, useEffectEvent, useRef } from 'react';
import { useTranslation } from 'react-i18next';
import type { GatewayProvider } from '#api/connector-gateway.ts';
import { matchesSearch } from '#page/foundation/texts/matches-search.ts';
import { Badge } from '#page/kit/components/badge.tsx';
import { FOCUS_RING_CLASS, joinClassNames } from '#page/kit/components/class-names.ts';
import { EmptyState } from '#page/kit/components/empty-state.tsx';
import type { BuiltInConnector } from '../built-in/built-in-connectors.ts';
import { useIsCloudAway } from '../built-in/use-built-in-connectors.ts';
import { ConnectorTile } from '../display/connector-icon.tsx';
import {
  CATALOGUE_GRID_CLASS,
  CatalogLoadingBanner,
  CatalogSkeletonGrid,
} from '../display/placeholders.tsx';
import { ConnectorSourceBadge } from '../display/source-badge.tsx';
import { gatewayProviderName, isGatewayProviderConnected } from '../gateway/gateway-provider.ts';
import { useProviderGrid } from './use-provider-grid.ts';

interface CatalogueGridProps {
  search: string;
  hasGateway: boolean;
  /** Integrations of the agent backend that the user could set up. */
  builtIn: BuiltInConnector[];
  /** With the id of what the user wants to connect. */
  onChoose: (targetId: string) => void;
  /** Asks the cloud again whether it has a gateway. */
  onRetry: () => void;
}

/** Everything that can be connected. */
export function CatalogueGrid(props: CatalogueGridProps) {
  const { search, hasGateway, builtIn, onChoose, onRetry } = props;
  const { t } = useTranslation();
  // Tells two reasons for a missing gateway apart. If the cloud gave no answer, the message offers
  // to try again. If it did answer, asking again is pointless, so a hint explains the situation
  // instead.
  const isCloudAway = useIsCloudAway();
  const grid = useProviderGrid(search, hasGateway);
  const { providers, error, isLoading, isFetching, isFetchingNextPage, hasNextPage } = grid;
  // Independent of the gateway's query, so these cards also appear while services are loading or
  // after they failed to load.
  const foundBuiltIn = builtIn.filter(({ name }) => matchesSearch(search, name));
  // True only when services already listed are fetched again. The first load has its own label and
  // skeleton, and a further page has its own below the list, so both are excluded here.
  const isUpdating = isFetching && !isLoading && !isFetchingNextPage;
  // Counts both kinds. A search that finds no service but one built-in connector isn't empty, so
  // the grid appears and the message that nothing was found doesn't.
  const isEmpty = providers.length === 0 && foundBuiltIn.length === 0;

  // The conditions keep the messages from contradicting each other. A failed load offers a retry
  // only while no services are known, so services already listed stay without it. That nothing was
  // found is said only with a gateway, after fetching ended and without an error, since otherwise
  // the list is empty for another reason.
  return (
    <div className="relative flex flex-col gap-ds-16 py-ds-16">
      <CatalogLoadingBanner
        label={
          isUpdating || isLoading
            ? t(isLoading ? 'connectors.loading' : 'connectors.updating')
            : undefined
        }
      />
      {!hasGateway && (
        <EmptyState
          title={t('connectors.gateway-unavailable')}
          {...(isCloudAway
            ? { actionLabel: t('connectors.try-again'), onAction: onRetry }
            : { hint: t('connectors.gateway-unavailable-desc') })}
        />
      )}
      {error && providers.length === 0 && !isFetching && (
        <EmptyState
          title={t('connectors.load-gateway-failed')}
          actionLabel={t('connectors.try-again')}
          onAction={() => void grid.refetch()}
        />
      )}
      {hasGateway && isEmpty && !isFetching && !error && (
        <EmptyState title={t('connectors.no-gateway-found')} />
      )}
      {!isEmpty && (
        <div className={CATALOGUE_GRID_CLASS}>
          {providers.map((provider) => (
            <ProviderCard
              key={provider.service}
              provider={provider}
              onChoose={() => onChoose(catalogueIdOf(provider))}
            />
          ))}
          {foundBuiltIn.map((item) => (
            <Card
              key={item.key}
              icon={<ConnectorTile source="builtin" builtInKey={item.key} size="sm" />}
              name={item.name}
              marks={<ConnectorSourceBadge kind="builtin" />}
              description={item.desc}
              isConnected={false}
              onChoose={() => onChoose(catalogueIdOf(item))}
            />
          ))}
        </div>
      )}
      {isLoading && <CatalogSkeletonGrid />}
      {hasNextPage && (
        // Repeated for each page, since the end may still be in sight after one.
        <EndMarker
          key={grid.data?.pages.length}
          onSeen={() => !grid.isFetching && void grid.fetchNextPage()}
        >
          {isFetchingNextPage && (
            <>
              <span role="status" className="sr-only">
                {t('connectors.loading-more')}
              </span>
              <CatalogSkeletonGrid count={2} />
            </>
          )}
        </EndMarker>
      )}
    </div>
  );
}

interface ProviderCardProps {
  provider: GatewayProvider;
  onChoose: () => void;
}

/**
 * Translates a service of the gateway into the common card.
 */
function ProviderCard({ provider, onChoose }: ProviderCardProps) {
  const { t } = useTranslation();
  // Decides the check mark here and, passed on to the card, also the glyph at its end.
  const isConnected = isGatewayProviderConnected(provider);
  return (
    <Card
      icon={<ConnectorTile source="open" iconUrl={provider.iconUrl} size="sm" />}
      name={gatewayProviderName(provider)}
      marks={
        <>
          {isConnected && (
            <BadgeCheck
              role="img"
              aria-label={t('connectors.connected')}
              className="size-icon-md shrink-0 text-ds-success-text"
            />
          )}
          {provider.recommended && (
            <Badge variant="secondary" size="sm" tone="information" className="py-0.5">
              {t('connectors.new')}
            </Badge>
          )}
        </>
      }
      description={provider.description}
      isConnected={isConnected}
      onChoose={onChoose}
    />
  );
}

interface CardProps {
  icon: ReactNode;
  name: string;
  /**
   * Stands beside the name and wraps below it when there is no room.
   */
  marks: ReactNode;
  /**
   * Left out when missing or blank, so that the card has no empty second line.
   */
  description?: string;
  isConnected: boolean;
  onChoose: () => void;
}

/**
 * The card for both kinds. It knows nothing about where an item comes from, so differences belong
 * in the icon and marks that the caller passes.
 */
function Card({ icon, name, marks, description, isConnected, onChoose }: CardProps) {
  // An arrow leads to something already connected, while a plus offers to add it. Built-in
  // connectors in this grid are passed as not connected, so they get the plus.
  const Glyph = isConnected ? ChevronRight : Plus;
  // The whole card is one button, so its own layout is made of spans: HTML doesn't allow block
  // elements such as div inside a button.
  return (
    <button
      type="button"
      onClick={onChoose}
      className={joinClassNames(
        // There may be thousands.
        '[contain-intrinsic-size:auto_80px] [content-visibility:auto]',
        'flex min-h-20 min-w-0 cursor-pointer items-center gap-ds-12 rounded-card bg-ds-neutral-default-default p-ds-16 text-start hover:bg-ds-neutral-default-hover',
        FOCUS_RING_CLASS,
      )}
    >
      {icon}
      <span className="flex min-w-0 flex-1 flex-col gap-0.5">
        <span className="flex flex-wrap items-center gap-x-ds-6">
          <span
            dir="auto"
            className="max-w-full truncate font-semibold text-ds-ink-default-default text-ds-text-base"
          >
            {name}
          </span>
          {marks}
        </span>
        {description?.trim() && (
          <span
            dir="auto"
            title={description.trim()}
            // In mirrored texts, a cut takes the beginning of Latin names, so most get the room that they need.
            className="wrap-anywhere rtl:line-clamp-2 text-ds-ink-muted-default text-ds-text-meta ltr:truncate"
          >
            {description.trim()}
          </span>
        )}
      </span>
      <Glyph
        aria-hidden
        className="size-icon-md shrink-0 text-ds-ink-muted-default rtl:-scale-x-100"
      />
    </button>
  );
}

/**
 * onSeen may be called while a fetch is running, so the caller has to check that itself.
 */
interface EndMarkerProps {
  onSeen: () => void;
  children: ReactNode;
}

/** Asks for more when the end of the list comes near. */
function EndMarker({ onSeen, children }: EndMarkerProps) {
  const marker = useRef<HTMLDivElement>(null);
  // Lets the observer, which is created once, call the onSeen of the latest render. With a plain
  // reference it would keep that of the first render, with outdated query flags.
  const see = useEffectEvent(onSeen);
  useEffect(() => {
    if (!marker.current) return;
    // Several changes may arrive in one call. The last one is the current state, so a marker that
    // came into view and left again doesn't ask for more.
    const observer = new IntersectionObserver(
      (changes) => changes.at(-1)?.isIntersecting && see(),
      // The list scrolls inside the page.
      { scrollMargin: '160px' } as IntersectionObserverInit,
    );
    // An observer reports once soon after it begins to observe, even if nothing moves. That is why
    // a marker mounted anew for the next page asks again when it is already in sight.
    observer.observe(marker.current);
    // Each new page count replaces the marker, so the old observer has to be stopped with it.
    return () => observer.disconnect();
  }, []);
  return (
    <div ref={marker} className="min-h-px">
      {children}
    </div>
  );
}

/** Names what is to be added. A built-in connector gives way to a service of its name. */
export function catalogueIdOf(item: GatewayProvider | BuiltInConnector): string {
  // Only services have a "service" field, which is how the two are told apart. Both get the same
  // prefix: the service "notion" gives "open:notion", and a built-in connector with the key
  // "Notion" gives "open:Notion".
  return `open:${'service' in item ? item.service : item.key}`;
}
