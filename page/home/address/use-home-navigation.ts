import { useLocation, useNavigate } from 'react-router';
import {
  getReturnPath,
  HOME_PATH,
  withDetailFrom,
  withoutDetailFrom,
} from '#page/foundation/navigation-state.ts';
import { runAfterPendingSave } from '#page/foundation/pending-save.ts';
import {
  type SettingsSectionId,
  settingsPath,
  settingsRequestStore,
} from '#page/foundation/settings-request.ts';
import { type SpaceTabId, spaceDetailPath } from '#page/foundation/spaces/space-detail-path.ts';

/** Navigation between the views of the home page, which replace each other in the browser's history. */
export function useHomeNavigation() {
  const { pathname, search, state } = useLocation();
  const navigate = useNavigate();
  const here = pathname + search;

  const replace = (path: string) => navigate(path, { replace: true, state });
  const replaceWhenSaved = (path: string) => void runAfterPendingSave(() => replace(path));

  return {
    replace,
    showHub: () => replaceWhenSaved(HOME_PATH),
    showSettings: (section: SettingsSectionId) =>
      void runAfterPendingSave(() => {
        settingsRequestStore.getState().setActiveSection(section);
        return replace(settingsPath(section));
      }),
    showSpace: (spaceId: string, tab: SpaceTabId) =>
      replaceWhenSaved(spaceDetailPath(spaceId, tab)),
    /** From the hub; the Space's page leads back there. */
    openSpace: (spaceId: string) =>
      void navigate(spaceDetailPath(spaceId, 'projects'), { state: withDetailFrom(state, here) }),
    /** Back to where a detail was opened, or to the given path when it was opened by its address. */
    leaveDetail: (otherwise = HOME_PATH) =>
      void runAfterPendingSave(() => {
        const returnPath = getReturnPath(state);
        const from = returnPath !== here && returnPath;
        if (from && canGoBack()) return navigate(-1);
        return navigate(from || otherwise, { replace: true, state: withoutDetailFrom(state) });
      }),
  };
}

/** A window that was reloaded only remembers the address of the last page. */
function canGoBack(): boolean {
  return 'navigation' in window ? window.navigation.canGoBack : history.length > 1;
}
