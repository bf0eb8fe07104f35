/*
 * Maps addresses to pages and decides what surrounds them. Signing in, remote control and unknown
 * addresses stand outside the guard and the layout, and the other routes are nested in both. The
 * workspace and the home page share one more wrapper, while former addresses are nested beside it
 * as redirects.
 */
import { lazy } from 'react';
import { Navigate, Route, Routes } from 'react-router';
import { buildSettings } from '#page/foundation/build-settings.ts';
import { loadRemoteControlPage } from '#page/remote-control/index.ts';
import { loadSignInPage } from '#page/sign-in/index.ts';
import { AuthGuard } from './auth-guard.tsx';
import { SettingsRouteRedirect, SharedTaskRedirect } from './redirects.tsx';
import { WorkspaceKeepAlive } from './workspace-keep-alive.tsx';

// The code of each page is loaded when it is first visited.
const SignInPage = lazy(loadSignInPage);
const Layout = lazy(() => import('./layout.tsx'));
/**
 * The module itself is imported on demand here, unlike those of sign-in and remote control, whose
 * small entry modules are imported above and just supply a loader.
 */
const WorkspacePage = lazy(async () =>
  (await import('#page/workspace/index.ts')).loadWorkspacePage(),
);
const HomeScreen = lazy(() => import('./home-screen.tsx'));
const LegacyRouteRedirect = lazy(() => import('./legacy-route-redirect.tsx'));
/**
 * Rendered beside the home screen, because the redirects from old pages end there with the
 * dialog's name in the query.
 */
const LegacyWorkflowLauncher = lazy(() => import('./legacy-workflow.tsx'));
const RemoteControlPage = lazy(loadRemoteControlPage);
const NotFound = lazy(() => import('./not-found.tsx'));

/**
 * The two sign-in routes use the same component, so their different keys make React start afresh
 * when the user goes from one to the other; otherwise typed text and other state could carry over.
 * If remote control is disabled in the build, its route doesn't exist and its address falls
 * through to the last one, `*`. Redirects under the layout run after the guard has let the user
 * in.
 */
export function AppRoutes() {
  return (
    <Routes>
      <Route path="/login" element={<SignInPage key="login" kind="login" />} />
      <Route path="/signup" element={<SignInPage key="sign-up" kind="signUp" />} />
      {buildSettings.isRemoteControlAndPluginImportEnabled && (
        <Route path="/remote-control/:sessionId" element={<RemoteControlPage />} />
      )}
      <Route element={<AuthGuard />}>
        <Route element={<Layout />}>
          <Route element={<WorkspaceKeepAlive workspace={<WorkspacePage />} />}>
            {/* The surrounding element renders the workspace and keeps its state. */}
            <Route index element={null} />
            <Route
              path="/home"
              element={
                <>
                  <HomeScreen />
                  <LegacyWorkflowLauncher />
                </>
              }
            />
          </Route>
          <Route path="/settings" element={<SettingsRouteRedirect />} />
          <Route path="/setting/*" element={<Navigate to="/home?section=settings" replace />} />
          <Route path="/download" element={<SharedTaskRedirect />} />
          <Route path="/history" element={<LegacyRouteRedirect page="history" />} />
          <Route
            path="/workspace-configuration"
            element={<LegacyRouteRedirect page="workspace-configuration" />}
          />
          <Route
            path="/workspace-bundles/install"
            element={<LegacyRouteRedirect page="workspace-bundle-install" />}
          />
          <Route
            path="/agent-plugins/import"
            element={<LegacyRouteRedirect page="agent-plugin-import" />}
          />
        </Route>
      </Route>
      <Route path="*" element={<NotFound />} />
    </Routes>
  );
}
