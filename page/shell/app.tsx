import { QueryClientProvider } from '@tanstack/react-query';
import { useEffect } from 'react';
import { useTranslation } from 'react-i18next';
import { useLocation, useNavigate } from 'react-router';
import type { UpdateNotification } from '#bridge/records.ts';
import { getAuthStore, useAuthStore } from '#page/foundation/account/auth-store.ts';
import { useHost } from '#page/foundation/host.tsx';
import { queryClient } from '#page/foundation/query-client.ts';
import { Contained, Failure } from '#page/kit/components/contained.tsx';
import { toast } from '#page/kit/components/toaster.tsx';
import { RemoteControlBridge } from '#page/remote-control/index.ts';
import { AppCommandProvider } from './app-commands.tsx';
import { CloseRequestHandler } from './close-request-handler.tsx';
import { Notices } from './notices.tsx';
import { AppRoutes } from './routes.tsx';

/** Everything that is there on all screens. */
export function App() {
  const { pathname } = useLocation();
  const hasExpired = useAuthStore(({ token, user_id }) => !token && user_id !== null);
  useSharedSessions();
  useVersionNotices();
  useOwnNotices();
  useReloadNotice();
  return (
    <QueryClientProvider client={queryClient}>
      <AppCommandProvider>
        <CloseRequestHandler>
          <Contained
            of={pathname}
            fallback={
              <div className="flex h-dvh">
                <Failure />
              </div>
            }
          >
            <AppRoutes />
          </Contained>
        </CloseRequestHandler>
      </AppCommandProvider>
      <RemoteControlBridge />
      {/* The login page says what is wrong. Each request that was refused would say so again. */}
      {!hasExpired && <Notices />}
    </QueryClientProvider>
  );
}

/** Notices are for whoever was signed in when they came up, and not for the next user. */
function useOwnNotices(): void {
  const userId = useAuthStore(({ token, user_id }) => (token ? user_id : null));
  // biome-ignore lint/correctness/useExhaustiveDependencies: those of the time before are dismissed.
  useEffect(() => () => void toast.dismiss(), [userId]);
}

/** Tells the user why the window was empty for a moment. */
function useReloadNotice(): void {
  const { desktopIpc } = useHost();
  const { t } = useTranslation();
  useEffect(() => {
    const tell = () => void toast.info(t('layout.page-was-reloaded'), { duration: Infinity });
    desktopIpc?.on('page-reloaded', tell);
    return () => desktopIpc?.off('page-reloaded', tell);
  }, [desktopIpc, t]);
}

/** Opens the session that a "quelix://" link shares. */
function useSharedSessions(): void {
  const { desktopIpc } = useHost();
  const navigate = useNavigate();
  useEffect(() => {
    const open = (_event: object, token: string) => {
      void navigate({ pathname: '/', search: `?share_token=${encodeURIComponent(token)}` });
    };
    desktopIpc?.on('share-token', open);
    return () => desktopIpc?.off('share-token', open);
  }, [desktopIpc, navigate]);
}

/** A new version may need new programs, which must be installed first. */
function useVersionNotices(): void {
  const { desktopApi } = useHost();
  useEffect(
    () =>
      desktopApi?.onUpdateNotification((notification: UpdateNotification) => {
        console.log('receive version update notification:', notification);
        if (notification.type === 'version-update') getAuthStore().setInitState('carousel');
      }),
    [desktopApi],
  );
}
