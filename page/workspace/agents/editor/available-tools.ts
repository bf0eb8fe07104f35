/*
 * Gathers the integrations and servers that the worker editor offers, with the actions to install
 * and uninstall an integration. Failures of these actions end in a toast, so callers have nothing
 * to await or catch.
 */
import { useRef } from 'react';
import { useTranslation } from 'react-i18next';
import {
  type BuiltInConnector,
  installBuiltInConnector,
  isBuiltInConnectorVisible,
  isConnectorEnabled,
  SEARCH_KEY,
  useBuiltInConnectors,
  useConnectorSources,
} from '#page/connectors/index.ts';
import { reasonOf } from '#page/foundation/requests/service-response.ts';
import { toast } from '#page/kit/components/toaster.tsx';
import { useLeavingSignal } from '#page/kit/use-leaving-signal.ts';

export type AvailableTools = ReturnType<typeof useAvailableTools>;

/**
 * What a worker may use. An integration that is taken away can be set up again: `onSetUp` asks for the values
 * that it needs.
 */
export function useAvailableTools(onSetUp: (connector: BuiltInConnector) => void) {
  const { t } = useTranslation();
  const { builtIn, servers, hasGateway } = useConnectorSources();
  const { installed, fetchInstalled, handleUninstall } = useBuiltInConnectors(builtIn);
  // Keys that have been installed at some time since the component mounted. They are only added,
  // so an integration stays in the list after it is uninstalled and its row can offer to install
  // it again. The set is filled before `integrations` is filtered, so a new one shows in the same
  // render.
  const listed = useRef(new Set<string>());
  for (const [key, isInstalled] of Object.entries(installed)) {
    if (isInstalled) listed.current.add(key);
  }
  const getLeavingSignal = useLeavingSignal();

  return {
    installed,
    fetchInstalled,
    integrations: builtIn.filter(
      ({ key }) =>
        key !== SEARCH_KEY && listed.current.has(key) && isBuiltInConnectorVisible(key, hasGateway),
    ),
    servers: (servers.data ?? []).filter(isConnectorEnabled),
    uninstall(connector: BuiltInConnector) {
      handleUninstall(connector).catch((error) =>
        toast.error(reasonOf(error, t('connectors.disconnect-failed'))),
      );
    },
    install(connector: BuiltInConnector) {
      // LinkedIn is installed at once with no values; the others go through `onSetUp`. `installed`
      // is fetched again only after the installation has succeeded.
      if (connector.key !== 'LinkedIn') return onSetUp(connector);
      installBuiltInConnector(connector, {}, getLeavingSignal())
        .then(fetchInstalled)
        .catch((error) => toast.error(reasonOf(error, t('connectors.install-failed'))));
    },
  };
}
