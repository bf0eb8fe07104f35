/*
 * Shows one connector of the user: a heading that all kinds share, then a body that depends on
 * where it comes from. Gateway services are asked for again to get their account and actions,
 * built-in ones offer their configuration, and custom ones report the state and tools of their
 * server. The web search is a built-in connector with a settings panel of its own. Facts lays out
 * the names and values for gateway and custom connectors.
 */
import { useQuery } from '@tanstack/react-query';
import type { ReactNode } from 'react';
import { useTranslation } from 'react-i18next';
import type { UserConnector } from '#api/cloud.ts';
import type { GatewayProvider } from '#api/connector-gateway.ts';
import { joinList } from '#page/foundation/texts/formats.ts';
import { Badge } from '#page/kit/components/badge.tsx';
import { Button } from '#page/kit/components/button.tsx';
import { Notice } from '#page/kit/components/notice.tsx';
import { SettingsRow, SettingsRowGroup } from '#page/kit/components/settings-layout.tsx';
import { type BuiltInConnector, SEARCH_KEY } from '../built-in/built-in-connectors.ts';
import { isRemoteConnector } from '../custom/custom-servers.ts';
import { parseMcpArgs } from '../custom/mcp-args.ts';
import { type ServerState, useServerTools } from '../custom/use-server-tools.ts';
import { ActionList } from '../display/action-list.tsx';
import { ConnectorTile } from '../display/connector-icon.tsx';
import { PlaceholderBlocks } from '../display/placeholders.tsx';
import { ConnectorSourceBadge } from '../display/source-badge.tsx';
import { WebsiteLink } from '../display/website-link.tsx';
import { gatewayActionLabel } from '../gateway/gateway-provider.ts';
import { providerQuery } from '../gateway/provider-query.ts';
import { WebSearchSettingsPanel } from '../web-search/web-search-settings-panel.tsx';
import { type ConnectorRow, kindOf, toNavItem } from './connector-rows.ts';

interface ConnectorDetailProps {
  row: ConnectorRow;
  /** Opens the form in which the user gave the connector's values. */
  onConfigure: () => void;
  onWebSearchSaved: () => void;
}

export function ConnectorDetail({ row, onConfigure, onWebSearchSaved }: ConnectorDetailProps) {
  // The checks on `row.source` also narrow the type of `row.item`, so each body gets the record of
  // its own kind. Exactly one of them matches, as the sources exclude each other.
  return (
    <div className="flex flex-col gap-ds-16 py-ds-16">
      <div className="flex items-center gap-ds-16">
        <ConnectorTile {...toNavItem(row)} size="lg" />
        <div className="flex min-w-0 flex-col items-start gap-1">
          <span
            dir="auto"
            className="max-w-full truncate font-semibold text-ds-ink-default-default text-ds-text-title"
          >
            {row.name}
          </span>
          <ConnectorSourceBadge kind={kindOf(row)} />
        </div>
      </div>
      {row.source === 'open' && <GatewayDetail provider={row.item} />}
      {row.source === 'custom' && <CustomDetail record={row.item} />}
      {row.source === 'builtin' &&
        (row.item.key === SEARCH_KEY ? (
          <WebSearchSettingsPanel onConfigured={onWebSearchSaved} />
        ) : (
          <BuiltInDetail item={row.item} onConfigure={onConfigure} />
        ))}
    </div>
  );
}

function GatewayDetail({ provider: listed }: { provider: GatewayProvider }) {
  const { t } = useTranslation();
  // Shares its cache entry with other users of `providerQuery` for the same service and account.
  const { data, isLoading } = useQuery(providerQuery(listed.service));
  // True only for the first load without data; a later reload keeps the details on screen.
  if (isLoading) return <PlaceholderBlocks />;
  // The listed record stands in when the request failed or the gateway doesn't know the service,
  // so the page still shows what the list knew.
  const { connection, actions = [], homepageUrl } = data ?? listed;
  const account = connection?.profile?.displayName;
  return (
    <>
      {account && <Facts facts={[[t('connectors.connected-account'), account]]} />}
      {actions.length > 0 && (
        <ActionList actions={actions.map((one) => ({ label: gatewayActionLabel(one, t) }))} />
      )}
      <WebsiteLink address={homepageUrl} />
    </>
  );
}

interface BuiltInDetailProps {
  item: BuiltInConnector;
  onConfigure: () => void;
}

/**
 * A connector without variables has nothing to edit, so its row with the button is left out.
 */
function BuiltInDetail({ item, onConfigure }: BuiltInDetailProps) {
  const { t } = useTranslation();
  return (
    <SettingsRowGroup>
      <SettingsRow
        title={t('connectors.built-in-title')}
        description={t('connectors.built-in-desc')}
      />
      {item.env_vars.length > 0 && (
        <SettingsRow
          title={t('connectors.configuration', { vars: joinList(item.env_vars) })}
          action={
            <Button variant="outline" size="sm" onClick={onConfigure}>
              {t('connectors.edit')}
            </Button>
          }
        />
      )}
    </SettingsRowGroup>
  );
}

function CustomDetail({ record }: { record: UserConnector }) {
  const { t } = useTranslation();
  // The state, the tools and the error come from one hook, yet each is shown by its own condition
  // below: an error doesn't hide tools that are known.
  const { state, tools, error } = useServerTools(record);
  const { command, args, server_url } = record;
  // Takes the place of a missing or empty command or address, which Facts would otherwise drop
  // without a word.
  const unknown = t('connectors.not-configured');
  const status = <ServerStatus key="status" state={state} />;
  // Remote servers are described by their address, local ones by their command. The arguments are
  // parsed and joined by spaces for reading, so the text isn't meant to be parsed again. If there
  // are none, the text is empty and Facts omits the row.
  return (
    <>
      {isRemoteConnector(record) ? (
        <Facts
          facts={[
            [t('connectors.status'), status],
            [t('connectors.server-url'), server_url || unknown],
          ]}
        />
      ) : (
        <Facts
          facts={[
            [t('connectors.status'), status],
            [t('connectors.command'), command || unknown],
            [t('connectors.arguments'), parseMcpArgs(args ?? '').join(' ')],
          ]}
        />
      )}
      {error && (
        <Notice tone="error">
          <p className="whitespace-pre-line">{error}</p>
        </Notice>
      )}
      {state === 'starting' && <PlaceholderBlocks count={1} />}
      {tools.length > 0 && (
        <ActionList
          actions={tools.map(({ name: label, description }) => ({ label, description }))}
        />
      )}
    </>
  );
}

/**
 * Needs an entry for each ServerState, like the texts below. Disabled and starting share the
 * neutral tone, so only the text tells them apart.
 */
const STATUS_TONES = {
  disabled: 'neutral',
  starting: 'neutral',
  working: 'success',
  failed: 'error',
} as const;

function ServerStatus({ state }: { state: ServerState }) {
  const { t } = useTranslation();
  // Built on each render, because the texts follow the current language.
  const texts = {
    disabled: t('connectors.disabled'),
    starting: t('connectors.loading'),
    working: t('connectors.active'),
    failed: t('connectors.not-connected'),
  };
  return (
    <Badge variant="secondary" size="sm" tone={STATUS_TONES[state]}>
      {texts[state]}
    </Badge>
  );
}

/** Omits facts without a value. */
function Facts({ facts }: { facts: (readonly [name: string, value: ReactNode])[] }) {
  // The name serves as the key, so names must differ within one list. Any falsy value drops its
  // row, so a number 0 would have to be passed as text.
  return (
    <SettingsRowGroup>
      {facts
        .filter(([, value]) => value)
        .map(([name, value]) => (
          <SettingsRow
            key={name}
            title={name}
            action={
              <span
                dir="auto"
                className="text-ds-ink-muted-default text-ds-text-base wrap-anywhere"
              >
                {value}
              </span>
            }
          />
        ))}
    </SettingsRowGroup>
  );
}
