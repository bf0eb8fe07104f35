/*
 * Reads the session id and link token from the address, opens a remote session in an effect and
 * renders whatever its store holds. The effect owns the session: it opens one per pair of id and
 * token and closes it on cleanup. The view then follows the store from a spinner to the tasks and
 * composer, or to a card that says why there is nothing to see.
 */
import { LoaderCircle } from 'lucide-react';
import { type ReactNode, useEffect, useLayoutEffect, useState } from 'react';
import { useTranslation } from 'react-i18next';
import { useLocation, useParams } from 'react-router';
import { useStore } from 'zustand';
import { getAuthStore } from '#page/foundation/account/auth-store.ts';
import { Card, CardDescription, CardHeader, CardTitle } from '#page/kit/components/card.tsx';
import { parseRemoteControlLinkToken } from '../link-token.ts';
import { Composer } from './composer.tsx';
import { openRemoteSession, type RemoteSession } from './remote-session.ts';
import { SessionHeader } from './session-header.tsx';
import { TaskList } from './task-list.tsx';

/** Shows a desktop's session on a device that has its link. Needs no account. */
export default function RemoteControlPage() {
  const { t } = useTranslation();
  const { sessionId = '' } = useParams();
  const { search, hash } = useLocation();
  const linkToken = parseRemoteControlLinkToken(search + hash);
  const [session, setSession] = useState<RemoteSession | null>(null);

  // A layout effect runs before the browser paints, so the appearance is set before the first
  // frame is visible. With a token in the auth store, the appearance is left alone.
  useLayoutEffect(() => {
    // Nobody has chosen how Quelix looks on this device.
    if (!getAuthStore().token) getAuthStore().setAppearanceMode('system');
  }, []);

  useEffect(() => {
    if (!sessionId || !linkToken) return;
    const opened = openRemoteSession({ sessionId, linkToken });
    setSession(opened);
    // Phones suspend pages in the background.
    const wake = () => document.visibilityState === 'visible' && void opened.wake();
    document.addEventListener('visibilitychange', wake);
    return () => {
      document.removeEventListener('visibilitychange', wake);
      opened.close();
    };
  }, [sessionId, linkToken]);

  if (!sessionId || !linkToken) {
    return <Unavailable>{t('layout.remote-control-missing-token')}</Unavailable>;
  }
  // Until the effect has run there is no session, so the first render is empty. The key remounts
  // the view when the session id changes.
  return session && <Session key={session.id} session={session} />;
}

function Session({ session }: { session: RemoteSession }) {
  const record = useStore(session.store, (state) => state.session);
  const problem = useStore(session.store, (state) => state.problem);
  const title = record?.title;
  // A title that is missing or empty leaves the document's title as it was.
  useEffect(() => {
    if (title) document.title = title;
  }, [title]);

  // This comes before the check for a record, because an ended session has a problem and no
  // record, and would otherwise show the spinner for good.
  if (problem) return <Unavailable>{problem}</Unavailable>;
  if (!record) {
    return (
      <main className="flex h-dvh items-center justify-center">
        <LoaderCircle aria-hidden className="size-icon-xl animate-spin text-ds-ink-muted-default" />
      </main>
    );
  }
  return (
    <main className="mx-auto flex h-dvh max-w-[720px] flex-col">
      <SessionHeader session={session} record={record} />
      <TaskList session={session} />
      <Composer session={session} isOnline={record.bridge_status === 'online'} />
    </main>
  );
}

function Unavailable({ children }: { children: ReactNode }) {
  const { t } = useTranslation();
  return (
    <main className="flex min-h-dvh items-center justify-center p-4">
      <Card className="w-full max-w-[400px]">
        <CardHeader>
          <CardTitle role="heading" aria-level={1}>
            {t('layout.remote-control-unavailable')}
          </CardTitle>
          <CardDescription role="status" className="text-ds-text-title">
            {children}
          </CardDescription>
        </CardHeader>
      </Card>
    </main>
  );
}
