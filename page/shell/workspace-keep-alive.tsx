/*
 * Renders the workspace beside the router's outlet and, on home or settings paths, hides it
 * instead of unmounting it, so that its component state survives the visit.
 */
import type { ReactNode } from 'react';
import { Outlet, useLocation } from 'react-router';
import { FROM_STATE_KEY, isHomeOrSettingsPath } from '#page/foundation/navigation-state.ts';

/** Keeps the workspace's state while the user visits the home page. */
export function WorkspaceKeepAlive({ workspace }: { workspace: ReactNode }) {
  const { pathname, state } = useLocation();
  const isOnHub = isHomeOrSettingsPath(pathname);
  const from = state?.[FROM_STATE_KEY];
  // Coming from '/?a=1' keeps it mounted. A home page opened without this state doesn't mount it.
  const cameFromWorkspace = from === '/' || (typeof from === 'string' && from.startsWith('/?'));
  return (
    <>
      {(!isOnHub || cameFromWorkspace) && (
        <div
          className="min-h-0 flex-1 [[hidden]]:hidden"
          hidden={isOnHub}
          aria-hidden={isOnHub}
          inert={isOnHub}
        >
          {workspace}
        </div>
      )}
      <Outlet />
    </>
  );
}
