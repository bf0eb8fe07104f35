import { useEffect } from 'react';
import { Navigate, Outlet, useLocation } from 'react-router';
import { getAuthStore, useAuthStore } from '#page/foundation/account/auth-store.ts';

/** Sends signed-out users to the sign-in page, which brings them back afterwards. */
export function AuthGuard() {
  const { pathname, search } = useLocation();
  const isSignedIn = useAuthStore(({ token }) => Boolean(token));
  // Left by an earlier form of sign-in, which the services no longer take.
  const isOutdated = useAuthStore((session) => session.localProxyValue !== null);

  useEffect(() => {
    if (!isSignedIn || !isOutdated) return;
    console.warn('The local proxy setting changed; signing out');
    getAuthStore().logout();
  }, [isSignedIn, isOutdated]);

  if (isSignedIn && !isOutdated) return <Outlet />;
  return <Navigate to={`/login?redirect=${encodeURIComponent(pathname + search)}`} replace />;
}
