/*
 * Switches between the overview, the view for adding a connector and the detail of a single one,
 * according to what `useConnectorsAddress` returns; moves between them go back through `show`. One
 * set of lists feeds the views, the actions and the sidebar, so a refresh reaches all of them.
 * Since an installation ends at some later time, its result may move the page only if the user is
 * still at the form where it began. The dialogs for editing and deleting stand beside the views
 * and open through `actions`.
 */
import { type ReactNode, useEffect, useEffectEvent, useRef, useState } from 'react';
import { useTranslation } from 'react-i18next';
import { capitalizeFirst } from '#page/foundation/texts/formats.ts';
import { DeleteMcpServerDialog } from '../custom/delete-server-dialog.tsx';
import { EditMcpServerDialog } from '../custom/edit-server-dialog.tsx';
import { PlaceholderBlocks } from '../display/placeholders.tsx';
import { gatewayProviderName } from '../gateway/gateway-provider.ts';
import {
  type ConnectorNavItem,
  usePublishConnectorItems,
} from '../navigation/connectors-navigation.tsx';
import { AddTabs, AddTarget, useAddTarget } from './add-view.tsx';
import { ConnectorDetail } from './connector-detail.tsx';
import { type ConnectorRow, toNavItem } from './connector-rows.ts';
import { ConnectorsOverview } from './connectors-overview.tsx';
import { DetailFrame } from './detail-frame.tsx';
import { DetailActions } from './row-controls.tsx';
import { useConnectorActions } from './use-connector-actions.ts';
import { useConnectorRows } from './use-connector-rows.ts';
import { useConnectorsAddress } from './use-connectors-address.ts';

/** The section "connectors" of the settings: all of them, one of them, or a new one. */
export default function ConnectorsSettingsPage() {
  const { t } = useTranslation();
  const address = useConnectorsAddress();
  const { connectorId, addTab, targetId, isOverview, show } = address;
  const lists = useConnectorRows();
  const { rows, isLoading, isRefreshing, refresh } = lists;
  const actions = useConnectorActions(lists);
  const target = useAddTarget(targetId, lists);
  // Survives a look at what was found.
  const [search, setSearch] = useState('');
  // Undefined while the lists load and also when the connector no longer exists; `isGone` tells
  // the two apart.
  const row = rows.find(({ id }) => id === connectorId);

  const targetItem = targetId ? toTargetItem(targetId, target) : undefined;
  usePublishedRows(rows, targetItem, isLoading);

  // The connector that was shown is gone.
  const isGone = Boolean(connectorId) && !row && !isLoading && !isRefreshing;
  // An effect event sees the latest `show` without being a dependency, so the effect runs when
  // `isGone` changes and not whenever `show` does.
  const leave = useEffectEvent(() => show({}));
  useEffect(() => {
    if (isGone) leave();
  }, [isGone]);

  // `showInstalled` goes on after a wait, when the values it closed over may be old. It reads the
  // latest address from here.
  const current = useRef({ address, isShown: true });
  // Runs after every render, as it has no dependency list. The clean-up before each run sets
  // `isShown` to false and the run itself replaces it with true, so false lasts only once the page
  // is unmounted.
  useEffect(() => {
    current.current = { address, isShown: true };
    return () => {
      current.current.isShown = false;
    };
  });
  async function showInstalled(
    installed: { id: string } | { name: string },
    isFormKept = () => true,
  ): Promise<void> {
    // The refresh comes first, so that the new connector is among the servers before the page
    // turns to it.
    const servers = await refresh();
    // `addTab` and `targetId` date from the start of the installation, `latest` from now. If it
    // began at `builtin:First` and the page is now at `builtin:Next`, the targets differ and the
    // page stays where it is.
    const { address: latest, isShown } = current.current;
    // The user may have moved on in the meantime, perhaps to the form of another connector.
    if (!isShown || latest.addTab !== addTab || latest.targetId !== targetId) return;
    // Asked only after the wait, so that the caller answers for the present and can still call off
    // the move.
    if (!isFormKept()) return;
    // An installation known by name gets its id from the refreshed list: a match with id 7 becomes
    // `custom:7`. Without a match `id` stays undefined, and the page goes to the overview.
    const server =
      'name' in installed && servers.find(({ mcp_name }) => mcp_name === installed.name);
    const id = 'id' in installed ? installed.id : server && `custom:${server.id}`;
    latest.show(id ? { connectorId: id } : {});
  }

  function content(): ReactNode {
    if (isOverview) {
      return (
        <ConnectorsOverview
          lists={lists}
          actions={actions}
          onOpen={(id) => show({ connectorId: id })}
          onAdd={(id) => show({ addTab: 'browse', targetId: id })}
        />
      );
    }
    if (addTab) {
      const trail = [
        { label: t('connectors.add-connector'), onClick: () => show({ addTab: 'browse' }) },
      ];
      // The key differs for each target, so going from one to another mounts a new frame and no
      // input is carried over. The tabs share the key `add`, so their frame stays when the tab
      // changes.
      return (
        <DetailFrame
          key={targetId ?? 'add'}
          trail={targetId ? trail : []}
          title={targetItem?.name ?? t('connectors.add-connector')}
          hasOwnHeading={Boolean(targetId)}
          onOverview={() => show({})}
        >
          {targetId ? (
            <AddTarget
              target={target}
              onUnknown={() => show({ addTab: 'browse' })}
              onInstalled={showInstalled}
            />
          ) : (
            <AddTabs
              tab={addTab}
              search={search}
              lists={lists}
              onSearch={setSearch}
              onTab={(tab) => show({ addTab: tab })}
              onChoose={(id) => show({ addTab: 'browse', targetId: id })}
              onBack={() => show({})}
              onInstalled={showInstalled}
            />
          )}
        </DetailFrame>
      );
    }
    if (!row) {
      return (
        <DetailFrame title={t('connectors.loading')} onOverview={() => show({})}>
          <PlaceholderBlocks count={4} />
        </DetailFrame>
      );
    }
    // A connector is configured with the same form that adds it, with the row's id as target.
    const configure = (targetId: string) => show({ addTab: 'browse', targetId });
    return (
      <DetailFrame
        key={row.id}
        title={row.name}
        onOverview={() => show({})}
        actions={<DetailActions row={row} actions={actions} onOpen={configure} />}
      >
        <ConnectorDetail
          row={row}
          onConfigure={() => configure(row.id)}
          onWebSearchSaved={() => void lists.fetchInstalled()}
        />
      </DetailFrame>
    );
  }

  // Outside of `content()`, the dialogs stay mounted when the view below them changes.
  return (
    <>
      {content()}
      <EditMcpServerDialog
        record={actions.editing}
        onClose={() => actions.setEditing(null)}
        onSaved={() => void refresh()}
      />
      <DeleteMcpServerDialog
        target={actions.deleting}
        onClose={() => actions.setDeleting(null)}
        onDeleted={() => void refresh()}
      />
    </>
  );
}

/**
 * Makes a sidebar entry for a connector that may not be in the list yet. What was found counts
 * more than the prefix of the id: a built-in target gets the source `builtin` even if the id began
 * with `open:`.
 */
function toTargetItem(id: string, target: ReturnType<typeof useAddTarget>): ConnectorNavItem {
  // Only the first part is the kind. The rest is joined again below, so `open:a:b` keeps `a:b`.
  const [kind = '', ...rest] = id.split(':');
  const source = kind === 'builtin' ? 'builtin' : 'open';
  if (target && 'provider' in target) {
    const { provider } = target;
    const name = gatewayProviderName(provider);
    return { id, source, name, active: false, iconUrl: provider.iconUrl };
  }
  if (target) {
    const { name, key } = target.item;
    return { id, source: 'builtin', name, active: false, builtInKey: key };
  }
  // Falls back to the id until the name is known.
  const words = rest.join(':').replace(/[-_]+/g, ' ');
  // For `open:my_notes-app` the words are `my notes app`, and `capitalizeFirst` makes the name of
  // them.
  return { id, source, name: capitalizeFirst(words), active: false };
}

/** Lists the user's connectors in the sidebar, and before them the one that is being added. */
function usePublishedRows(
  rows: ConnectorRow[],
  target: ConnectorNavItem | undefined,
  isLoading: boolean,
): void {
  const publish = usePublishConnectorItems();
  useEffect(() => {
    const items = rows.map(toNavItem);
    // A connector that is being configured again already has a row with this id and must not be
    // listed twice.
    const isNew = target && !items.some(({ id }) => id === target.id);
    publish(isNew ? [target, ...items] : items, isLoading);
  });
}
