/*
 * Runs the changes to connectors and holds the state that their controls and dialogs share. Each
 * request goes through one wrapper that sets the busy flag, waits for the answer, reports a
 * failure, reloads the lists and only then clears the flag. The lists themselves belong to the
 * caller, who passes in the functions for reloading and uninstalling.
 */
import { useState } from 'react';
import { useTranslation } from 'react-i18next';
import type { UserConnector } from '#api/cloud.ts';
import { answerInTime } from '#page/foundation/requests/answer-in-time.ts';
import { reasonOf } from '#page/foundation/requests/service-response.ts';
import { tellFailure, toast } from '#page/kit/components/toaster.tsx';
import { setCustomMcpServerEnabled } from '../custom/custom-servers.ts';
import { deleteGatewayConnection } from '../gateway/gateway-client.ts';
import type { ConnectorRow } from './connector-rows.ts';
import type { ConnectorLists } from './use-connector-rows.ts';

export type ConnectorActions = ReturnType<typeof useConnectorActions>;

/** What can be done with a connector from every view. One thing at a time. */
export function useConnectorActions({ refresh, handleUninstall }: ConnectorLists) {
  const { t } = useTranslation();
  const [isBusy, setIsBusy] = useState(false);
  /** The servers whose dialogs are open. */
  const [editing, setEditing] = useState<UserConnector | null>(null);
  const [deleting, setDeleting] = useState<UserConnector | null>(null);

  // Never rejects because of the action itself: its failure ends in a message, with the given text
  // as the fallback. Callers can therefore drop the promise with void.
  async function act(action: () => Promise<unknown>, failure: string): Promise<void> {
    setIsBusy(true);
    try {
      await answerInTime(action());
    } catch (error) {
      tellFailure(error, reasonOf(error, failure));
    }
    // After a failure too, since an outdated list may have caused it.
    await refresh();
    // Cleared only after the reload, so that the controls don't become usable while they still
    // show the old list.
    setIsBusy(false);
  }

  function disconnect(row: ConnectorRow): Promise<void> {
    // Expects a row from 'open' or 'builtin', for which there is a request each. If that throws,
    // the message of success is skipped.
    return act(async () => {
      if (row.source === 'open') await deleteGatewayConnection(row.item);
      if (row.source === 'builtin') await handleUninstall(row.item);
      toast.success(t('connectors.disconnected', { name: row.name }));
    }, t('connectors.disconnect-failed'));
  }

  function setEnabled(record: UserConnector, enabled: boolean): Promise<void> {
    return act(async () => {
      // There are two ways to fail: an exception goes to the wrapper, while a result of false gets
      // its own message here. The lists are reloaded in both cases.
      const isStateSaved = await setCustomMcpServerEnabled(record, enabled);
      if (!isStateSaved) {
        toast.error(
          t(
            enabled
              ? 'connectors.status-save-failed-enabled'
              : 'connectors.status-save-failed-disabled',
          ),
        );
      }
    }, t('connectors.update-failed'));
  }

  return { isBusy, editing, setEditing, deleting, setDeleting, disconnect, setEnabled };
}
