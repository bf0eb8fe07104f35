import { QueryClientProvider } from '@tanstack/react-query';
import { type CSSProperties, useEffect } from 'react';
import { useTranslation } from 'react-i18next';
import { useLocation, useNavigate } from 'react-router';
import type { UpdateNotification } from '#bridge/records.ts';
import { getAuthStore, useAuthStore } from '#page/foundation/account/auth-store.ts';
import { useHost } from '#page/foundation/host.tsx';
import { queryClient } from '#page/foundation/query-client.ts';
import { Contained } from '#page/kit/components/contained.tsx';
import { Toaster, toast } from '#page/kit/components/toaster.tsx';
import { RemoteControlBridge } from '#page/remote-control/index.ts';
import { AppCommandProvider } from './app-commands.tsx';
import { CloseRequestHandler } from './close-request-handler.tsx';
import { AppRoutes } from './routes.tsx';

/** Most texts stay within the top bar. In a narrow window, its first button stays visible, too. */
const NOTICES_STYLE = {
  zIndex: 999999,
  position: 'fixed',
  '--width': 'clamp(280px, 100vw - 380px, 480px)',
} as CSSProperties;

/** Everything that is there on all screens. */
export function App() {
  const { pathname } = useLocation();
  const { i18n } = useTranslation();
  const hasExpired = useAuthStore(({ token, user_id }) => !token && user_id !== null);
  useSharedSessions();
  useVersionNotices();
  useOwnNotices();
  return (
    <QueryClientProvider client={queryClient}>
      <AppCommandProvider>
        <CloseRequestHandler>
          <Contained of={pathname}>
            <AppRoutes />
          </Contained>
        </CloseRequestHandler>
      </AppCommandProvider>
      <RemoteControlBridge />
      {/* The login page says what is wrong. Each request that was refused would say so again. */}
      {!hasExpired && (
        <Toaster
          // In the free part of the top bar, beside the account's button.
          position={i18n.dir() === 'rtl' ? 'top-left' : 'top-right'}
          offset={{ top: 3, left: 52, right: 52 }}
          // Several at once stay clear of the buttons below the top bar.
          gap={5}
          style={NOTICES_STYLE}
        />
      )}
    </QueryClientProvider>
  );
}

/** Notices are for whoever was signed in when they came up, and not for the next user. */
function useOwnNotices(): void {
  const userId = useAuthStore(({ token, user_id }) => (token ? user_id : null));
  // biome-ignore lint/correctness/useExhaustiveDependencies: those of the time before are dismissed.
  useEffect(() => () => void toast.dismiss(), [userId]);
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
