/*
 * Sends a former address on to its present one, replacing the history entry so that going back
 * doesn't land here again.
 */
import { Navigate, useLocation } from 'react-router';
import { buildSettings } from '#page/foundation/build-settings.ts';
import { getSpaceStore } from '#page/foundation/spaces/space-store.ts';
import { legacyRouteTarget, type OldPage } from './old-addresses.ts';

export default function LegacyRouteRedirect({ page }: { page: OldPage }) {
  const location = useLocation();
  // With the feature switched off, this page leads home and the location's state is dropped.
  if (page === 'agent-plugin-import' && !buildSettings.isRemoteControlAndPluginImportEnabled) {
    return <Navigate to="/" replace />;
  }
  const target = legacyRouteTarget(page, location, getSpaceStore().activeSpaceId);
  return <Navigate to={target} state={location.state} replace />;
}
