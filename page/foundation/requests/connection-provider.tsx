/*
 * Stores the channel and the local backend's endpoint in the shared connection config once
 * mounted, and again when the channel or the host's port function changes. The port comes from the
 * host if it can tell, otherwise the endpoint comes from the build settings.
 */
import { type ReactNode, useEffect } from 'react';
import { useHost } from '../host.tsx';
import { configuredBackendEndpoint, endpointOfPort, setConnectionConfig } from './connection.ts';

interface ConnectionProviderProps {
  channel?: string;
  children: ReactNode;
}

/** Finds the local backend when the page starts. Earlier requests find it themselves. */
export function ConnectionProvider({ channel = 'desktop', children }: ConnectionProviderProps) {
  const { desktopApi, desktopIpc } = useHost();
  // Without both desktop interfaces the channel is "web", whatever the caller passed.
  const ownChannel = desktopApi && desktopIpc ? channel : 'web';
  const getPort = desktopApi?.getBackendPort;

  useEffect(() => {
    setConnectionConfig({ channel: ownChannel });
    if (getPort) {
      // A port of 0 leaves the endpoint empty, so `resolveLocalBaseUrl` asks again at the next
      // request.
      getPort().then(
        (port) => port > 0 && setConnectionConfig({ backendEndpoint: endpointOfPort(port) }),
        // Later requests try again.
        () => {},
      );
    } else {
      findConfiguredBackend(ownChannel);
    }
  }, [ownChannel, getPort]);

  return children;
}

function findConfiguredBackend(channel: string): void {
  const backendEndpoint = configuredBackendEndpoint();
  if (backendEndpoint) {
    setConnectionConfig({ backendEndpoint });
  } else if (channel === 'web') {
    console.error(
      '[ConnectionProvider] The backend endpoint is not set, which the page needs in production web mode',
    );
  }
}
