/*
 * Carries the connectors from the page that knows them to the sidebar that lists them. The page
 * publishes its list through the context, the provider keeps it in state, and the sidebar reads it
 * from there. Until the first publishing, the list is empty and loading.
 */
import { createContext, type ReactNode, useCallback, useContext, useMemo, useState } from 'react';

/** A connector in the sidebar. */
export interface ConnectorNavItem {
  /** "open:", "builtin:" or "custom:", followed by what names it there. */
  id: string;
  name: string;
  source: 'open' | 'builtin' | 'custom';
  /** Only for custom ones. */
  subtype?: 'local' | 'remote';
  active: boolean;
  iconUrl?: string;
  builtInKey?: string;
}

type PublishItems = (items: ConnectorNavItem[], loading: boolean) => void;

interface ConnectorsNavigation {
  items: ConnectorNavItem[];
  loading: boolean;
  publishItems: PublishItems;
}

/**
 * Null stands for a missing provider, which readers treat as an error and publishers accept.
 */
const NavigationContext = createContext<ConnectorsNavigation | null>(null);

/** Hands the list of the connectors page to the sidebar beside it. */
export function ConnectorsNavigationProvider({ children }: { children?: ReactNode }) {
  const [items, setItems] = useState<ConnectorNavItem[]>([]);
  const [loading, setLoading] = useState(true);
  const publishItems = useCallback<PublishItems>((published, isLoading) => {
    // Keeping the old array for equal content spares the sidebar a render, and stops an effect
    // that publishes on each render from going round forever.
    setItems((current) => (isSameList(current, published) ? current : published));
    setLoading(isLoading);
  }, []);
  const navigation = useMemo(
    () => ({ items, loading, publishItems }),
    [items, loading, publishItems],
  );
  return <NavigationContext value={navigation}>{children}</NavigationContext>;
}

export function useConnectorsNavigation(): ConnectorsNavigation {
  const navigation = useContext(NavigationContext);
  if (navigation) return navigation;
  throw new Error('useConnectorsNavigation must be used inside ConnectorsNavigationProvider');
}

/**
 * One constant, so that effects depending on it don't run again.
 */
const publishNowhere: PublishItems = () => {};

/** The page can also be shown without a sidebar. */
export function usePublishConnectorItems(): PublishItems {
  return useContext(NavigationContext)?.publishItems ?? publishNowhere;
}

/**
 * The order counts too: the same items rearranged are a new list.
 */
function isSameList(list: ConnectorNavItem[], other: ConnectorNavItem[]): boolean {
  return JSON.stringify(list.map(fieldsOf)) === JSON.stringify(other.map(fieldsOf));
}

/**
 * A field added to ConnectorNavItem belongs here as well, or a change in it alone won't reach the
 * sidebar.
 */
function fieldsOf(item: ConnectorNavItem) {
  const { id, name, source, subtype, active, iconUrl, builtInKey } = item;
  return [id, name, source, subtype, active, iconUrl, builtInKey];
}
