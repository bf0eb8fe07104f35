import { useStore } from 'zustand';
import { createJSONStorage, persist } from 'zustand/middleware';
import { createStore } from 'zustand/vanilla';
import { uniqueId } from '#page/foundation/ids.ts';
import { storageOfRecords } from '#page/foundation/kept-text.ts';
import {
  getRemoteControlSession,
  isRevokedSessionError,
  revokeRemoteControlSession,
} from '../sessions-api.ts';
import { timeLeft } from '../time-left.ts';

/** A link that was created here and hasn't ended as far as this page knows. */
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
  /** Links of users who have signed out, until the cloud has revoked them. */
  linksToRevoke: ActiveLink[];
}

const RECORD_NAME = 'quelix:remote-control-links';
const MOST_LOGGED = 200;
const NONE: Omit<LinkStore, 'linksToRevoke'> = {
  activeRemoteControlSessions: [],
  remoteControlLogs: [],
};

/** Persisted, because the user must always be able to revoke a link to this desktop. */
export const linkStore = createStore<LinkStore>()(
  persist((): LinkStore => ({ ...NONE, linksToRevoke: [] }), {
    name: RECORD_NAME,
    storage: createJSONStorage(storageOfRecords),
  }),
);

export function useLinkStore<Selected>(select: (state: LinkStore) => Selected): Selected {
  return useStore(linkStore, select);
}

export function addLink(link: ActiveLink): void {
  linkStore.setState(({ activeRemoteControlSessions: links }) => ({
    activeRemoteControlSessions: [...links, link],
  }));
  log(link.title, 'created');
}

/** Does nothing if another window has already removed the link. */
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
 * Updates the link's expiry, or removes the link if it has ended: other devices can extend and revoke it.
 * Changes nothing if the cloud can't be reached.
 */
export async function checkLink(link: ActiveLink): Promise<void> {
  try {
    const { expires_at: expiresAt } = await getRemoteControlSession(link);
    if (expiresAt !== link.expiresAt) changeExpiry(link.sessionId, expiresAt);
  } catch (error) {
    const isOver = timeLeft(link.expiresAt) === 0;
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

/** Call this when the user signs out. The links' own tokens are enough to revoke them. */
export async function revokeAllLinks(): Promise<void> {
  const { activeRemoteControlSessions: links } = linkStore.getState();
  linkStore.setState(NONE);
  await revokeForgotten(links);
}

/** Revokes links that no user can see any more, now or when the cloud is back. */
export async function revokeForgotten(links: ActiveLink[]): Promise<void> {
  linkStore.setState(({ linksToRevoke }) => ({ linksToRevoke: [...linksToRevoke, ...links] }));
  await retryRevocations();
}

/** Revokes the links that couldn't be revoked when their user signed out. Never fails. */
export async function retryRevocations(): Promise<void> {
  await Promise.all(
    linkStore.getState().linksToRevoke.map(async (link) => {
      const isOver = timeLeft(link.expiresAt) === 0;
      const isRevoked = await revokeRemoteControlSession(link).then(
        () => true,
        () => false,
      );
      if (!isRevoked && !isOver) return;
      linkStore.setState(({ linksToRevoke }) => ({
        linksToRevoke: linksToRevoke.filter(({ sessionId }) => sessionId !== link.sessionId),
      }));
    }),
  );
}
