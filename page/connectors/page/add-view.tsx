/*
 * Covers adding a connector: tabs with the catalogue and the forms for custom servers, and the
 * profile of one chosen connector. AddTabs reports a choice as a target id; useAddTarget turns
 * such an id into a gateway provider or a built-in connector, and AddTarget shows its profile.
 * Each way of installing ends in `onInstalled`, with an id for listed connectors and a name for
 * custom ones. The draft of the custom form is held in AddTabs, above the tabs.
 */
import { useQuery } from '@tanstack/react-query';
import { useEffect, useRef, useState } from 'react';
import { useTranslation } from 'react-i18next';
import type { GatewayProvider } from '#api/connector-gateway.ts';
import { useAuthStore } from '#page/foundation/account/auth-store.ts';
import { SearchInput } from '#page/kit/components/search-input.tsx';
import { Tabs, TabsList, TabsTrigger } from '#page/kit/components/tabs.tsx';
import { shownWhenLoaded } from '#page/kit/shown-when-loaded.tsx';
import {
  type BuiltInConnector,
  isBuiltInConnectorVisible,
  SEARCH_KEY,
} from '../built-in/built-in-connectors.ts';
import { BuiltInProfile } from '../catalogue/built-in-profile.tsx';
import { CatalogueGrid } from '../catalogue/catalogue-grid.tsx';
import { ProviderProfile } from '../catalogue/provider-profile.tsx';
import type { CustomConnectorDraft } from '../custom/add-custom-connector-page.tsx';
import { PlaceholderBlocks } from '../display/placeholders.tsx';
import { kindLabel } from '../display/source-badge.tsx';
import { findGatewayProvider } from '../gateway/find-provider.ts';
import { CATALOGUE_PAGE_SIZE, getCachedGatewayProviders } from '../gateway/gateway-client.ts';
import type { ConnectorLists } from './use-connector-rows.ts';
import type { AddTab } from './use-connectors-address.ts';

/** Fits the longest languages into the smallest windows. */
const TAB_CLASS = 'max-[900px]:px-1 px-ds-6';

const loadCustomPage = () => import('../custom/add-custom-connector-page.tsx');
const AddCustomConnectorPage = shownWhenLoaded(loadCustomPage, <PlaceholderBlocks />);
/**
 * Fetches the form's code before the tab is opened. A failure is ignored here, as nobody has asked
 * for the form yet.
 */
const prefetchCustomPage = () => void loadCustomPage().catch(() => {});

interface AddTabsProps {
  tab: AddTab;
  search: string;
  onSearch: (search: string) => void;
  lists: ConnectorLists;
  onTab: (tab: AddTab) => void;
  onChoose: (targetId: string) => void;
  onBack: () => void;
  /**
   * With the id that the connector has in the list, or its name for a custom one. `isFormKept` tells whether
   * its form is still as it was: the user may have begun to write the next one there.
   */
  onInstalled: (
    installed: { id: string } | { name: string },
    isFormKept?: () => boolean,
  ) => Promise<void>;
}

export function AddTabs(props: AddTabsProps) {
  const { tab, search, onSearch, lists, onTab, onChoose, onBack, onInstalled } = props;
  const { t } = useTranslation();
  // Survives switching between the tabs.
  const [draft, setDraft] = useState<CustomConnectorDraft>({});
  // The draft on screen at this moment, or null once the tabs are gone. An installation that ends
  // later compares its own draft with this one: a keystroke in between makes a new object, so the
  // form no longer counts as kept.
  const shownDraft = useRef<CustomConnectorDraft>(null);
  useEffect(() => {
    shownDraft.current = draft;
    return () => {
      shownDraft.current = null;
    };
  }, [draft]);
  // A draft whose fields were all emptied again counts as unwritten.
  const isWritten = Object.values(draft).some(Boolean);
  // Listens only while something is written, so that an untouched form doesn't hold up closing the
  // page.
  useEffect(() => {
    if (!isWritten) return;
    // It may hold keys, so no browser stores it. A page that is closed or reloaded now would lose it.
    const keepPage = (event: Event) => event.preventDefault();
    window.addEventListener('beforeunload', keepPage);
    return () => window.removeEventListener('beforeunload', keepPage);
  }, [isWritten]);
  const { builtIn, installed, hasGateway, isGatewayKnown } = lists;
  // Leaves out the web search, what is installed already and what isn't visible with the gateway
  // as it is.
  const addable = builtIn.filter(
    ({ key }) =>
      key !== SEARCH_KEY && !installed[key] && isBuiltInConnectorVisible(key, hasGateway),
  );
  // The catalogue waits until it is known whether there is a gateway. The custom form is keyed by
  // its tab, so going from local to remote starts it anew, while the draft is handed back to it
  // from here.
  return (
    <>
      <div className="flex flex-wrap items-center justify-between gap-ds-12 pt-ds-16">
        <Tabs value={tab} onValueChange={(chosen) => onTab(chosen as AddTab)}>
          <TabsList className="flex-wrap">
            <TabsTrigger value="browse" className={TAB_CLASS}>
              {t('connectors.browse')}
            </TabsTrigger>
            {(['local', 'remote'] as const).map((kind) => (
              <TabsTrigger
                key={kind}
                value={kind}
                className={TAB_CLASS}
                onFocus={prefetchCustomPage}
                onPointerEnter={prefetchCustomPage}
              >
                {kindLabel(kind, t)}
              </TabsTrigger>
            ))}
          </TabsList>
        </Tabs>
        {tab === 'browse' && (
          <div className="w-56 max-w-full">
            <SearchInput
              value={search}
              onChange={({ target }) => onSearch(target.value)}
              placeholder={t('connectors.search-connectors')}
              clearOnEscape
            />
          </div>
        )}
      </div>
      {tab === 'browse' && !isGatewayKnown && <PlaceholderBlocks />}
      {tab === 'browse' && isGatewayKnown && (
        <CatalogueGrid
          search={search}
          hasGateway={hasGateway}
          onChoose={onChoose}
          builtIn={addable}
          onRetry={() => void lists.refresh()}
        />
      )}
      {tab !== 'browse' && (
        <AddCustomConnectorPage
          key={tab}
          customType={tab}
          draft={draft}
          onDraft={setDraft}
          onBack={onBack}
          onInstalled={(name) => onInstalled({ name }, () => shownDraft.current === draft)}
        />
      )}
    </>
  );
}

type Target = { provider: GatewayProvider } | { item: BuiltInConnector };

/** The connector that the address names: undefined until it is found, null if it doesn't exist. */
export function useAddTarget(targetId: string | null | undefined, lists: ConnectorLists) {
  const email = useAuthStore((state) => state.email);
  const { builtIn, hasGateway, isLoading } = lists;
  // Only the first colon separates: "open:a:b" gives the kind "open" and the name "a:b". No target
  // gives an empty name.
  const [kind, ...rest] = (targetId ?? '').split(':');
  const name = rest.join(':');
  // The web search has settings in place of a profile.
  const item = builtIn.find(({ key }) => key === name && key !== SEARCH_KEY);
  // The key includes `hasGateway`, so the target is looked up again when that changes. A failed
  // lookup leaves the data undefined, which is not the same as a missing connector.
  const { data } = useQuery({
    queryKey: ['connectors', email, 'target', targetId, hasGateway],
    // Only "open:" ids are looked up at the gateway. If that gives nothing, the built-in connector
    // found above is used. Null marks a missing one, since a query may not return undefined.
    async queryFn(): Promise<Target | null> {
      const provider = hasGateway && kind === 'open' ? await findGatewayProvider(name) : null;
      return provider ? { provider } : item ? { item } : null;
    },
    // A connector chosen from the catalogue's first page is usually cached, and then shows at
    // once. As the data doesn't go stale, no lookup follows. This works only with the page size
    // that the catalogue itself uses.
    initialData() {
      const listed = getCachedGatewayProviders({ pageSize: CATALOGUE_PAGE_SIZE })?.providers;
      const provider = listed?.find(({ service }) => kind === 'open' && service === name);
      return provider && { provider };
    },
    enabled: Boolean(name) && !isLoading,
    retry: false,
    // A missing connector must be looked up again next time.
    staleTime: Number.POSITIVE_INFINITY,
    gcTime: 0,
  });
  // Without a name the query is disabled and would stay undefined, as if still searching.
  return name ? data : null;
}

interface AddTargetProps {
  target: Target | null | undefined;
  onUnknown: () => void;
  onInstalled: AddTabsProps['onInstalled'];
}

export function AddTarget({ target, onUnknown, onInstalled }: AddTargetProps) {
  // Undefined means that the search goes on, so only null is reported.
  const isUnknown = target === null;
  // biome-ignore lint/correctness/useExhaustiveDependencies: once.
  useEffect(() => {
    if (isUnknown) onUnknown();
  }, [isUnknown]);
  // Also shown for a missing connector, until `onUnknown` has led elsewhere.
  if (!target) return <PlaceholderBlocks />;
  // Both profiles are keyed by their connector, so nothing typed for one remains when another is
  // shown. The prefixes added to the ids are those of the list.
  if ('item' in target) {
    const { item } = target;
    return (
      <BuiltInProfile
        key={item.key}
        item={item}
        onInstalled={(key) => onInstalled({ id: `builtin:${key}` })}
      />
    );
  }
  const { provider } = target;
  return (
    <ProviderProfile
      key={provider.service}
      listed={provider}
      onInstalled={(service) => onInstalled({ id: `open:${service}` })}
    />
  );
}
