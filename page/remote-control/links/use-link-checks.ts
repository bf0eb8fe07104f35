import { useEffect, useState } from 'react';
import { timeLeft } from '../time-left.ts';
import { checkLink, linkStore, useLinkStore } from './active-links.ts';

/** For a link that should have expired, but that the cloud can't confirm as ended. */
const RETRY_MS = 30_000;

/** Removes links that have ended: at once, and whenever one should expire. */
export function useLinkChecks(): void {
  const links = useLinkStore((state) => state.activeRemoteControlSessions);
  const [checks, setChecks] = useState(0);

  useEffect(() => {
    for (const link of linkStore.getState().activeRemoteControlSessions) void checkLink(link);
  }, []);

  // biome-ignore lint/correctness/useExhaustiveDependencies: a link that is still good is checked again.
  useEffect(() => {
    const timers = links.map((link) => {
      const check = () => checkLink(link).then(() => setChecks((count) => count + 1));
      return setTimeout(check, timeLeft(link.expiresAt) || RETRY_MS);
    });
    return () => timers.forEach(clearTimeout);
  }, [links, checks]);
}
