import { createContext, type ReactNode, useContext } from 'react';
import type { DesktopApi, DesktopIpc } from '#bridge/contract.ts';

/** The page's access to the computer. Both members are absent where the page runs in an ordinary browser. */
export interface Host {
  desktopApi?: DesktopApi;
  desktopIpc?: DesktopIpc;
}

const { desktopApi, desktopIpc } = globalThis as Host;
const host: Host = Object.freeze({ desktopApi, desktopIpc });
const HostContext = createContext(host);

/** The same object for the page's life. */
export function getHost(): Host {
  return host;
}

export function isWebMode(): boolean {
  return host.desktopApi === undefined;
}

export function HostProvider(props: { host: Host; children: ReactNode }) {
  return <HostContext value={props.host}>{props.children}</HostContext>;
}

export function useHost(): Host {
  return useContext(HostContext);
}
