import { useStore } from 'zustand';
import { persist } from 'zustand/middleware';
import { createStore } from 'zustand/vanilla';
import { registerUserCache } from '#page/foundation/account/clear-user-data.ts';
import { uniqueId } from '#page/foundation/ids.ts';
import {
  getRemoteControlSession,
  isRevokedSessionError,
  revokeRemoteControlSession,
} from '../sessions-api.ts';

/** A link that was created here and is still good, as far as is known. */
export interface ActiveLink {
  sessionId: string;
  url: string;
  title: string;
  /** ISO 8601. */
  expiresAt: string;
  linkToken: string;
}

export interface RemoteControlLogEntry {
  id: string;
  /** ISO 8601. */
  time: string;
  /** The link's title. */
  name: string;
  status: 'created' | 'stopped' | 'expired';
}

interface LinkStore {
  activeRemoteControlSessions: ActiveLink[];
  /** The oldest first. */
  remoteControlLogs: RemoteControlLogEntry[];
}

const RECORD_NAME = 'quelix:remote-control-links';
const MOST_LOGGED = 200;
const NONE: LinkStore = { activeRemoteControlSessions: [], remoteControlLogs: [] };

/** Outlasts the page: a link that leads to this desktop must never be out of its user's reach. */
export const linkStore = createStore<LinkStore>()(persist(() => NONE, { name: RECORD_NAME }));

export function useLinkStore<Selected>(select: (state: LinkStore) => Selected): Selected {
  return useStore(linkStore, select);
}

export function addLink(link: ActiveLink): void {
  linkStore.setState(({ activeRemoteControlSessions: links }) => ({
    activeRemoteControlSessions: [...links, link],
  }));
  log(link.title, 'created');
}

/** Does nothing for a link that another window has removed. */
export function removeLink({ sessionId, title }: ActiveLink, status: 'stopped' | 'expired'): void {
  const { activeRemoteControlSessions: links } = linkStore.getState();
  const left = links.filter((one) => one.sessionId !== sessionId);
  if (left.length === links.length) return;
  linkStore.setState({ activeRemoteControlSessions: left });
  log(title, status);
}

function log(name: string, status: RemoteControlLogEntry['status']): void {
  const entry = { id: uniqueId(), time: new Date().toISOString(), name, status };
  linkStore.setState(({ remoteControlLogs: logs }) => ({
    remoteControlLogs: [...logs, entry].slice(-MOST_LOGGED),
  }));
}

/**
 * Learns whether the link is still good, and until when: other devices can extend and revoke it. Without an
 * answer it stays as it is.
 */
export async function checkLink(link: ActiveLink): Promise<void> {
  try {
    const { expires_at: expiresAt, status } = await getRemoteControlSession(link);
    if (status === 'revoked') removeLink(link, 'stopped');
    else if (expiresAt !== link.expiresAt) changeExpiry(link.sessionId, expiresAt);
  } catch (error) {
    const isOver = Date.parse(link.expiresAt) <= Date.now();
    if (isRevokedSessionError(error)) removeLink(link, isOver ? 'expired' : 'stopped');
  }
}

function changeExpiry(sessionId: string, expiresAt: string): void {
  linkStore.setState(({ activeRemoteControlSessions: links }) => ({
    activeRemoteControlSessions: links.map((one) =>
      one.sessionId === sessionId ? { ...one, expiresAt } : one,
    ),
  }));
}

if (typeof window !== 'undefined') {
  window.addEventListener('storage', ({ key }) => {
    if (key === RECORD_NAME) void linkStore.persist.rehydrate();
  });
}

// Signing out revokes the links to this desktop, for which their own tokens are enough.
registerUserCache(async () => {
  const { activeRemoteControlSessions: links } = linkStore.getState();
  linkStore.setState(NONE);
  await Promise.allSettled(links.map(revokeRemoteControlSession));
});
