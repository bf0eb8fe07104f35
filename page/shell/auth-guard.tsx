import { useEffect, useState } from 'react';
import { Navigate, Outlet, useLocation } from 'react-router';
import { getAuthStore, useAuthStore } from '#page/foundation/account/auth-store.ts';

/**
 * Sends signed-out users to the sign-in page, which brings them back afterwards. Whoever comes after
 * another user, perhaps in another tab, finds neither their place nor what they left on the screen.
 */
export function AuthGuard() {
  const { pathname, search, key } = useLocation();
  const sessionNumber = useAuthStore((session) => session.sessionNumber);
  const [visit, setVisit] = useState({ key, sessionNumber });
  if (visit.key !== key) setVisit({ key, sessionNumber });
  const isSignedIn = useAuthStore(({ token }) => Boolean(token));
  // Left by an earlier form of sign-in, which the services no longer take.
  const isOutdated = useAuthStore((session) => session.localProxyValue !== null);

  useEffect(() => {
    if (!isSignedIn || !isOutdated) return;
    console.warn('The local proxy setting changed; signing out');
    getAuthStore().logout();
  }, [isSignedIn, isOutdated]);

  if (visit.key === key && visit.sessionNumber !== sessionNumber) {
    return <Navigate to={isSignedIn ? '/' : '/login'} replace />;
  }
  if (isSignedIn && !isOutdated) return <Outlet />;
  return <Navigate to={`/login?redirect=${encodeURIComponent(pathname + search)}`} replace />;
}
