/*
 * Merges gateway providers, built-in connectors and the user's own servers into one sorted list of
 * rows, from which both the table and the sidebar draw. A row keeps its original record in `item`,
 * and `source` tells which type that record has, so code checks `source` before it reads `item`.
 * Ids carry the source as a prefix, such as `custom:`, and other parts of the page build the same
 * ids to find a row. Filtering and conversion return new values and leave the rows as they are.
 */
import type { UserConnector } from '#api/cloud.ts';
import type { GatewayProvider } from '#api/connector-gateway.ts';
import { capitalizeFirst } from '#page/foundation/texts/formats.ts';
import { matchesSearch } from '#page/foundation/texts/matches-search.ts';
import type { Translate } from '#page/foundation/texts/translation.ts';
import {
  type BuiltInConnector,
  isBuiltInConnectorVisible,
  SEARCH_KEY,
} from '../built-in/built-in-connectors.ts';
import { isConnectorEnabled, isRemoteConnector, serverNameOf } from '../custom/custom-servers.ts';
import { type ConnectorKind, kindLabel } from '../display/source-badge.tsx';
import { gatewayProviderName } from '../gateway/gateway-provider.ts';
import type { ConnectorNavItem } from '../navigation/connectors-navigation.tsx';

interface Row<Source, Item> {
  id: string;
  name: string;
  active: boolean;
  source: Source;
  item: Item;
}

/** One of the user's connectors. */
export type ConnectorRow =
  Row<'open', GatewayProvider> | Row<'builtin', BuiltInConnector> | Row<'custom', UserConnector>;

interface Lists {
  providers: readonly GatewayProvider[];
  builtIn: readonly BuiltInConnector[];
  /**
   * By the key of a built-in connector. A missing key counts as not installed.
   */
  installed: Record<string, boolean>;
  servers: readonly UserConnector[];
  hasGateway: boolean;
}

/** All kinds in one list. The web search is always there. */
export function buildConnectorRows(lists: Lists): ConnectorRow[] {
  const { providers, builtIn, installed, servers, hasGateway } = lists;
  const rows: ConnectorRow[] = [
    ...(hasGateway ? providers : []).map((item) => ({
      id: `open:${item.service}`,
      source: 'open' as const,
      name: gatewayProviderName(item),
      active: true,
      item,
    })),
    ...builtIn
      .filter(({ key }) => isBuiltInConnectorVisible(key, hasGateway))
      .filter(({ key }) => key === SEARCH_KEY || installed[key])
      .map((item) => ({
        id: `builtin:${item.key}`,
        source: 'builtin' as const,
        name: item.name,
        active: installed[item.key] === true,
        item,
      })),
    ...servers.map((item) => ({
      id: `custom:${item.id}`,
      source: 'custom' as const,
      name: capitalizeFirst(item.mcp_name || serverNameOf(item) || ''),
      active: isConnectorEnabled(item),
      item,
    })),
  ];
  // Rank decides first, then active before inactive, then the name. For an inactive `one` and an
  // active `other` the second term is 1 - 0 = 1, which puts `other` first. The sort works in
  // place, on an array made just above.
  return rows.sort(
    (one, other) =>
      rankOf(one) - rankOf(other) ||
      Number(other.active) - Number(one.active) ||
      one.name.localeCompare(other.name),
  );
}

/**
 * Lower ranks come first. The web search has the highest, so it ends the list whatever its name or
 * state.
 */
function rankOf(row: ConnectorRow): number {
  if (row.source === 'builtin') return isWebSearch(row) ? 3 : 2;
  return row.source === 'custom' ? 0 : 1;
}

export function isWebSearch(row: ConnectorRow): boolean {
  return row.source === 'builtin' && row.item.key === SEARCH_KEY;
}

/**
 * Only `custom` is split further; the other two sources are kinds already.
 */
export function kindOf(row: ConnectorRow): ConnectorKind {
  if (row.source !== 'custom') return row.source;
  return isRemoteConnector(row.item) ? 'remote' : 'local';
}

export interface RowFilters {
  search: string;
  kind: ConnectorKind | 'all';
  status: 'all' | 'active' | 'inactive';
}

export function filterRows(
  rows: ConnectorRow[],
  { search, kind, status }: RowFilters,
  t: Translate,
): ConnectorRow[] {
  // The search also gets the translated label of the kind, not just the name. For the status
  // `inactive` the last comparison is with false, so just the rows that are not active pass.
  return rows.filter(
    (row) =>
      matchesSearch(search, row.name, kindLabel(kindOf(row), t)) &&
      (kind === 'all' || kind === kindOf(row)) &&
      (status === 'all' || row.active === (status === 'active')),
  );
}

export function toNavItem(row: ConnectorRow): ConnectorNavItem {
  const { id, name, source, active } = row;
  const item = { id, name, source, active };
  if (row.source === 'open') return { ...item, iconUrl: row.item.iconUrl };
  if (row.source === 'builtin') return { ...item, builtInKey: row.item.key };
  return { ...item, subtype: isRemoteConnector(row.item) ? 'remote' : 'local' };
}
